"""Checks the names, content types, links and references in an XPS package, as other programs may do."""
import re, sys, zipfile
from xml.parsers import expat

archive = zipfile.ZipFile(sys.argv[1])
names = archive.namelist()
errors = []
if len({name.lower() for name in names}) != len(names):
    errors.append("two parts have the same name, apart from upper and lower case")
if set(names[:2]) != {"_rels/.rels", "[Content_Types].xml"}:
    errors.append("the package does not start with its relationships and content types")
extensions, parts = set(), set()


def check(name):
    ids = set()
    folder = "/" + name.rpartition("/")[0]

    def start(element, attributes):
        if element in ("Default", "Override") and "/" not in attributes.get("ContentType", ""):
            errors.append(f"{name}: {attributes} has no content type")
        if element == "Default":
            extensions.add(attributes["Extension"].lower())
        elif element == "Override":
            parts.add(attributes["PartName"])
        elif element == "Relationship":
            if attributes["Id"] in ids:
                errors.append(f"{name}: two relationships have the id {attributes['Id']}")
            ids.add(attributes["Id"])
        if attributes.get("TargetMode") == "External" or element.endswith("Interface"):
            return
        for key in ("Target", "Source", "ImageSource", "FontUri", "href", "qvx:href"):
            for target in attributes.get(key, "").replace("{ColorConvertedBitmap ", "").rstrip("}").split():
                if key.endswith("href") and not target.startswith("/"):
                    continue
                if not target.startswith("/"):
                    target = folder + "/" + target
                if target.partition("?")[0][1:] not in names:
                    errors.append(f"{name}: {key} refers to a missing part: {target}")

    parser = expat.ParserCreate()
    parser.StartElementHandler = start
    parser.Parse(archive.read(name), True)


for name in names:
    if not re.fullmatch(r"([\w.~!$&'()*+,;=:@/-]|%[0-9A-Fa-f]{2})+", name, re.A) and name != "[Content_Types].xml":
        errors.append(f"{name} is not a valid part name")
    if re.search(r"\.(xml|rels|fdseq|fdoc|fpage|qvxseq)$", name):
        check(name)
for name in names:
    if name.rpartition(".")[2].lower() not in extensions and "/" + name not in parts and name != "[Content_Types].xml":
        errors.append(f"{name} has no content type")
sys.exit("\n".join(errors) or None)
