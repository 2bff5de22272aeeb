"""Writes a package again as other programs might: with other namespace prefixes and, if it is an XPS document, with
relative links and upper-case names of parts."""
import posixpath, re, sys, zipfile
from xml.etree import ElementTree

archive = zipfile.ZipFile(sys.argv[1])
with open(sys.argv[1], "rb") as file:
    start = file.read(12)
is_qvx6 = start.startswith(b"(QVX")
with open(sys.argv[2], "wb") as file:
    file.write(start if is_qvx6 else b"")

with zipfile.ZipFile(sys.argv[2], "a", zipfile.ZIP_DEFLATED) as written:
    for name in archive.namelist():
        data = archive.read(name)
        if re.search(r"\.(xml|rels|fdseq|fdoc|fpage|qvxseq)$", name):
            document = ElementTree.fromstring(data)
            folder = "/" + posixpath.dirname(posixpath.dirname(name))
            for link in document.iter("{http://schemas.openxmlformats.org/package/2006/relationships}Relationship"):
                link.set("Target", posixpath.relpath(link.get("Target"), folder))
            data = ElementTree.tostring(document)
        written.writestr(name if is_qvx6 else name.upper(), data)
