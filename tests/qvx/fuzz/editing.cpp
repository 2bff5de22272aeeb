// Reads, changes, merges and writes two packages. The input bytes choose the operations. A simple model of the packages
// goes through the same changes, and each written package must match it.
#include "../FullSheet.h"

#include "qvx/package/Instance.h"

#include <deque>
#include <iostream>
#include <optional>
#include <random>

namespace {

using Texts = std::map<std::string, std::string>;

struct Element { // of a library
    std::string id;
    Texts properties;
    Element* entity = nullptr; // only objects have one
};
using Library = std::vector<Element*>;

struct File {
    std::string bytes; // empty for documents, since their ids change
    Texts properties;
    const File* needs = nullptr;
    Library* library = nullptr;
    std::map<int, const Element*> placed;                      // by node
    std::vector<std::pair<const Element*, const File*>> shown; // by each presentation node
};

struct Sheet {
    std::string title, label;
    Texts properties;
    const File* icon = nullptr;
    std::map<std::string, File*> files; // by role
};

QVXString wide(const std::string& text) { return QVXString(text.c_str()); }

Texts propertiesOf(QVXPropertyContainer& container)
{
    Texts properties;
    const std::unique_ptr<QVXIterator<QVXProperty*>> all(container.getPropertiesInOrder({}));
    for (; all->valid(); all->next())
        if (!all->get()->name().view().starts_with(u'_'))
            properties[utf8(all->get()->name())] = utf8(all->get()->value());
    return properties;
}

// Returns everything in the sheets as text, with a description of its place as the key. If `merge` is 1 or 2, elements
// with the same id are merged, and keep the first or the last value of each property. References to files outside the
// sheets may have any target.
Texts contentsOf(const std::vector<const Sheet*>& sheets, int merge)
{
    std::map<const File*, std::string> places{{nullptr, "nothing"}};
    std::map<std::pair<bool, std::string>, Element> merged; // objects and entities
    std::set<const Library*> known{nullptr};
    for (const Sheet* const sheet : sheets)
        for (const auto& [role, file] : sheet->files) {
            places[file] = sheet->title + ", " + role;
            if (merge == 0 || !known.insert(file->library).second) continue;
            for (const Element* const element : *file->library) {
                Element& one =
                    merged.try_emplace({element->entity, element->id}, Element{element->id, {}, element->entity})
                        .first->second;
                for (const auto& [name, value] : element->properties)
                    if (merge == 2 || !one.properties.contains(name)) one.properties[name] = value;
            }
        }
    const auto placeOf = [&](const File* file) { return places.contains(file) ? places[file] : "anything"; };
    const auto isIn = [](const Sheet& sheet, const File* file) {
        return !file || std::ranges::any_of(sheet.files, [&](const auto& other) { return other.second == file; });
    };
    const auto describe = [&](const Element* element) {
        std::string text;
        while (element) {
            const Element& one = merge ? merged.at({element->entity, element->id}) : *element;
            text += one.id + ' ';
            for (const auto& [name, value] : one.properties)
                text += name + '=' + value + ' ';
            element = one.entity;
        }
        return text;
    };
    Texts contents;
    const auto addProperties = [&](const std::string& place, const Texts& properties) {
        for (const auto& [name, value] : properties)
            contents[place + ", property " + name] = value;
    };
    for (const Sheet* const sheet : sheets) {
        contents[sheet->title + ", label"] = sheet->label;
        contents[sheet->title + ", icon of the label"] = isIn(*sheet, sheet->icon) ? placeOf(sheet->icon) : "anything";
        addProperties(sheet->title, sheet->properties);
        for (const auto& [role, file] : sheet->files) {
            const std::string& place = places[file];
            contents[place] = file->bytes;
            contents[place + ", needs"] = placeOf(file->needs);
            addProperties(place, file->properties);
            for (const auto& [node, element] : file->placed)
                contents[place + ", at " + std::to_string(node)] = describe(element);
            for (std::size_t i = 0; i < file->shown.size(); ++i) {
                contents[place + ", element " + std::to_string(i)] = describe(file->shown[i].first);
                contents[place + ", resource " + std::to_string(i)] = placeOf(file->shown[i].second);
            }
        }
    }
    return contents;
}

class EditingSession {
public:
    EditingSession(const std::uint8_t* bytes, std::size_t size) : bytes_(bytes), end_(bytes + size) {}
    void run();

private:
    struct OpenSheet {
        QVXSection* section;
        Sheet* sheet;
        bool isRead = false; // reading again would undo changes

        void read()
        {
            if (!std::exchange(isRead, true)) section->readDescriptor(nullptr);
        }
    };
    struct Package {
        std::unique_ptr<QVXPackageReader> reader;
        std::vector<OpenSheet> sheets;
    };
    struct Operation {
        const char* name;
        void (EditingSession::*run)();
    };
    static const Operation operations[];
    struct NothingToDo {};

    // Uses the next input byte to choose a number.
    std::size_t below(std::size_t count)
    {
        const std::size_t chosen = bytes_ == end_ ? 0 : *bytes_++ % count;
        log_ += ' ' + std::to_string(chosen);
        return chosen;
    }
    bool coin() { return below(2); }
    template<class List> auto& any(List& list) { return list[below(list.size())]; }
    std::string newText(const char* start) { return start + std::to_string(++texts_); }

    Package& anyPackage() { return packages_[below(2)]; }
    OpenSheet& anySheet() { return any(anyPackage().sheets); }
    // A file, its role, and the sheet that contains it.
    struct Chosen {
        OpenSheet& in;
        std::string role;
        File* file;
        QVXResource* resource() const { return in.section->findResourcesByRole(wide(role)).get(); }
    };
    Chosen anyFile() { return anyFile(anyPackage()); }
    Chosen anyFile(Package& package)
    {
        OpenSheet& in = any(package.sheets);
        if (in.sheet->files.empty()) throw NothingToDo();
        const auto chosen = std::next(in.sheet->files.begin(), below(in.sheet->files.size()));
        return {in, chosen->first, chosen->second};
    }

    std::vector<Sheet*> sheetsIn(const std::string& path, const QVXString& password);
    void open(Package& package, const std::string& path, const QVXString& password, const std::vector<Sheet*>& sheets);

    void read()
    {
        OpenSheet& sheet = anySheet();
        if (coin())
            sheet.read();
        else
            sheet.section->readContentPresentations();
    }
    void setTitle()
    {
        const auto [section, sheet, isRead] = anySheet();
        sheet->title = newText("title ");
        section->setTitle(wide(sheet->title));
    }
    void setLabel()
    {
        const auto [section, sheet, isRead] = anySheet();
        sheet->label = coin() ? newText("label ") : "";
        section->setLabel(wide(sheet->label));
    }
    void setIcon()
    {
        const Chosen icon = anyFile();
        const bool has = coin();
        icon.in.sheet->icon = has ? icon.file : nullptr;
        icon.in.section->setLabelIconResource(has ? icon.resource() : nullptr);
    }
    void setProperty()
    {
        const Chosen chosen = anyFile();
        const std::string value = newText("value ");
        const bool ofSheet = coin() || chosen.role == utf8(roles::contentDefinition); // these files have none
        (ofSheet ? chosen.in.sheet->properties : chosen.file->properties)["Scan"] = value;
        QVXPropertyContainer& container =
            ofSheet ? static_cast<QVXPropertyContainer&>(*chosen.in.section) : *chosen.resource();
        container.addProperty(u"Scan", wide(value), {}, {}, {});
    }
    void setBytes()
    {
        const Chosen chosen = anyFile();
        if (chosen.file->bytes.empty()) return;
        chosen.file->bytes = newText("<Canvas Tag=\"") + "\"/>";
        chosen.resource()->setInputStream(streamOf(chosen.file->bytes), chosen.file->bytes.size());
    }
    void setObjectId() { anyFile().resource()->setObjectID(wide(newText("id-"))); }
    void addSheet()
    {
        Package& package = anyPackage();
        if (package.sheets.size() == maxSheets) return;
        const std::string title = newText("title ");
        Sheet& model = sheets_.emplace_back();
        model.title = title;
        QVXSection* section = nullptr;
        QVXPaper paper;
        paper.units = 0;
        paper.width = paper.height = 100;
        if (coin())
            section = new QVXFolioSection(wide(title), {}, 0, {}, &paper);
        else
            section = new QVXOrbisSection(wide(title), {}, 0, {});
        createdSections_.add(section, true);
        package.sheets.push_back({section, &model, true});
    }
    void removeSheet()
    {
        Package& package = anyPackage();
        if (package.sheets.size() > 1) package.sheets.erase(package.sheets.begin() + below(package.sheets.size()));
    }
    // Returns whether the file neither needs another file of its sheet nor is needed by one.
    static bool isAlone(const Chosen& chosen)
    {
        return !chosen.file->needs && std::ranges::none_of(chosen.in.sheet->files, [&](const auto& other) {
            return other.second->needs == chosen.file;
        });
    }
    void removeFile()
    {
        const Chosen chosen = anyFile();
        if (!isAlone(chosen)) return;
        chosen.in.section->removeResource(chosen.resource(), true);
        chosen.in.sheet->files.erase(chosen.role);
    }
    void moveFile()
    {
        Package &from = anyPackage(), &into = anyPackage();
        const Chosen chosen = anyFile(from);
        OpenSheet& to = any(into.sheets);
        if (!isAlone(chosen) || to.sheet->files.contains(chosen.role)) return;
        QVXResource* const resource = chosen.resource();
        if (coin()) {
            to.section->addResource(std::unique_ptr<QVXResource>(resource));
            chosen.in.section->removeResource(resource, false);
        } else
            to.section->addResource(std::unique_ptr<QVXResource>(chosen.in.section->removeResource(resource, false)));
        // A copy, because references to the file at its old place may lead anywhere now.
        to.sheet->files[chosen.role] = &files_.emplace_back(*chosen.file);
        chosen.in.sheet->files.erase(chosen.role);
    }
    void readLibrary()
    {
        QVXContentManager& manager = *anyPackage().reader->getManifest()->contentManager();
        const std::vector<QVXContent*> contents = manager.contents();
        if (contents.empty()) return;
        try {
            any(contents)->load(nullptr, 1u << below(6));
        } catch (const QVXException&) { // objects cannot be read without their entities
        }
    }
    // A file that refers to a library: the content definition or the presentations of a sheet.
    struct Document : Chosen {
        QVXContent* library() const // may be partly read
        {
            in.read(); // the descriptor names the library
            QVXResource& document = *resource();
            return in.section->findContent(document, document.contentIDs().at(0));
        }
    };
    std::optional<Document> anyDocument(const char16_t* kind)
    {
        OpenSheet& in = anySheet();
        const auto found = in.sheet->files.find(utf8(kind));
        if (found == in.sheet->files.end() || !found->second->library) return {};
        return Document{{in, found->first, found->second}};
    }
    static QVXContentElement* find(QVXContent& library, const Element& element)
    {
        if (element.entity) return library.all<QVXObject>().find(wide(element.id).view());
        return library.all<QVXEntity>().find(wide(element.id).view());
    }
    Element* anyObject(const Library& library)
    {
        Library objects;
        std::ranges::copy_if(
            library, std::back_inserter(objects), [](const Element* element) { return element->entity; });
        return any(objects);
    }
    void changeElement()
    {
        const auto definition = anyDocument(roles::contentDefinition);
        if (!definition) return;
        Element& element = *any(*definition->file->library);
        QVXContent& library = *definition->library();
        library.load(nullptr, QVXContentReader::entitiesPart | (element.entity ? QVXContentReader::objectsPart : 0));
        const std::string text = newText("new-");
        if (coin()) {
            find(library, element)->setId(wide(text));
            element.id = text;
        } else {
            find(library, element)->addProperty(u"Width", wide(text), {}, {}, {});
            element.properties["Width"] = text;
        }
    }
    void addObject()
    {
        const auto definition = anyDocument(roles::contentDefinition);
        if (!definition) return;
        Library& elements = *definition->file->library;
        Element* const entity = anyObject(elements)->entity;
        QVXContent& library = *definition->library();
        library.complete();
        const std::string id = newText("new-");
        library.addObject(static_cast<QVXEntity*>(find(library, *entity)), nullptr, wide(id));
        elements.push_back(&elements_.emplace_back(Element{id, {}, entity}));
    }
    void place()
    {
        const auto definition = anyDocument(roles::contentDefinition);
        if (!definition) return;
        const Element* const object = anyObject(*definition->file->library);
        QVXContent& library = *definition->library();
        if (!library.manager()) return; // its package is closed, so instances get no ids
        library.complete();
        const int node = 1000 + ++texts_;
        library.addInstance(definition->resource()->objectID(), static_cast<QVXObject*>(find(library, *object)), node);
        definition->file->placed[node] = object;
    }
    void readInstances()
    {
        struct : QVXContentResourceReader {
            QVXInstance* provideInstance(QVXInstance* instance, const QVXString&, const QVXString&) override
            {
                if (instance->node % 2) return instance;
                delete instance;
                return nullptr;
            }
        } oddInstances;
        const auto definition = anyDocument(roles::contentDefinition);
        if (!definition) return;
        definition->in.read();
        definition->in.section->getContentDefinition(definition->resource(), coin() ? &oddInstances : nullptr, true);
    }
    void show()
    {
        const auto document = anyDocument(roles::contentPresentation);
        if (!document) return;
        const Element* const object = anyObject(*document->file->library);
        const Chosen target = anyFile();
        QVXContent& library = *document->library();
        library.complete();
        document->in.section->readContentPresentations();
        auto& presentations = dynamic_cast<QVXContentPresentationResource&>(*document->resource());
        presentations.eachNode([&](QVXContentPresentationNode& each) {
            auto& node = dynamic_cast<QVXContentPresentationReferenceNode&>(each);
            node.setContentElement(find(library, *object));
            node.setResource(target.resource(), target.in.section);
        });
        document->file->shown = {{object, target.file}};
    }
    void write();

    static constexpr std::size_t maxSheets = 4;
    const std::uint8_t* bytes_;
    const std::uint8_t* const end_;
    std::string log_;
    int texts_ = 0, written_ = 0;
    // The model keeps everything that ever existed, so that its pointers stay valid.
    std::deque<Element> elements_;
    std::deque<Library> libraries_;
    std::deque<File> files_;
    std::deque<Sheet> sheets_;
    Package packages_[2];
    HeldList<QVXSection> createdSections_;
};

const TempFolder& folder()
{
    static const TempFolder folder;
    return folder;
}

const EditingSession::Operation EditingSession::operations[] = {
    {"read", &EditingSession::read},
    {"set title", &EditingSession::setTitle},
    {"set label", &EditingSession::setLabel},
    {"set icon", &EditingSession::setIcon},
    {"set property", &EditingSession::setProperty},
    {"set bytes", &EditingSession::setBytes},
    {"set object id", &EditingSession::setObjectId},
    {"add sheet", &EditingSession::addSheet},
    {"remove sheet", &EditingSession::removeSheet},
    {"remove file", &EditingSession::removeFile},
    {"move file", &EditingSession::moveFile},
    {"read library", &EditingSession::readLibrary},
    {"read instances", &EditingSession::readInstances},
    {"change element", &EditingSession::changeElement},
    {"add object", &EditingSession::addObject},
    {"place", &EditingSession::place},
    {"show", &EditingSession::show},
    {"write", &EditingSession::write},
};

// Builds the model of a package from its file. References are resolved by the ids in the documents.
std::vector<Sheet*> EditingSession::sheetsIn(const std::string& path, const QVXString& password)
{
    QVXPackageReader reader(fileOf(path), password);
    QVXManifest& manifest = *reader.getManifest();
    std::map<const QVXContentElement*, Element*> elements{{nullptr, nullptr}};
    std::map<const QVXContent*, Library*> libraries{{nullptr, nullptr}};
    for (QVXContent* const content : manifest.contentManager()->contents()) {
        content->load(nullptr, QVXContentReader::allParts);
        Library& library = *(libraries[content] = &libraries_.emplace_back());
        const auto add = [&](QVXContentElement& element, const QVXContentElement* entity) {
            elements[&element] = library.emplace_back(
                &elements_.emplace_back(Element{utf8(element.id()), propertiesOf(element), elements[entity]}));
        };
        content->all<QVXEntity>().each([&](QVXEntity& entity) { add(entity, nullptr); });
        content->all<QVXObject>().each([&](QVXObject& object) { add(object, object.entity()); });
    }
    std::vector<Sheet*> sheets;
    std::map<const QVXResource*, File*> files{{nullptr, nullptr}};
    for (QVXSection* const section : manifest.sections()) {
        section->readDescriptor(nullptr);
        section->readContentPresentations();
        Sheet& sheet = *sheets.emplace_back(&sheets_.emplace_back());
        for (QVXResource* const resource : section->resourcesByRole())
            if (!(resource->role() == roles::descriptor))
                files[resource] = sheet.files[utf8(resource->role())] = &files_.emplace_back();
    }
    static const File elsewhere;
    const auto targetOf = [&](const QVXString& address) -> const File* {
        constexpr std::u16string_view start = u"section=", middle = u"&resource=";
        const std::u16string_view text = address.view();
        const std::size_t end = text.find(middle);
        if (text.empty()) return nullptr;
        if (!text.starts_with(start) || end == text.npos) return &elsewhere;
        const QVXSection* const section =
            manifest.findSection(QVXString(text.substr(start.size(), end - start.size())));
        const QVXResource* const resource =
            section ? section->findResourceByObjectID(QVXString(text.substr(end + middle.size()))) : nullptr;
        return resource ? files.at(resource) : &elsewhere;
    };
    for (std::size_t i = 0; i < sheets.size(); ++i) {
        QVXSection& section = *manifest.sections()[i];
        Sheet& sheet = *sheets[i];
        sheet.title = utf8(section.title());
        sheet.label = utf8(section.label());
        sheet.properties = propertiesOf(section);
        sheet.icon = files.at(section.findResourceByObjectID(section.labelIconResourceID()));
        for (QVXResource* const resource : section.resourcesByRole()) {
            if (resource->role() == roles::descriptor) continue;
            File& file = *files.at(resource);
            file.properties = propertiesOf(*resource);
            if (!(resource->mime() == mimes::xml)) file.bytes = readAll(resource->getInputStream());
            for (const QVXResourceRelationship* const relationship : resource->relationships())
                file.needs = files.at(section.findResourceByObjectID(relationship->resourceID()));
            if (resource->contentIDs().empty()) continue;
            const QVXContent* const content = manifest.contentManager()->getContent(resource->contentIDs()[0]);
            file.library = libraries.at(content);
            struct Instances : QVXContentResourceReader {
                QVXInstance* provideInstance(QVXInstance* instance, const QVXString& object, const QVXString&) override
                {
                    placed[instance->node] = object;
                    delete instance;
                    return nullptr;
                }
                std::map<int, QVXString> placed;
            } instances;
            if (resource->role() == roles::contentDefinition) section.getContentDefinition(instances, resource);
            for (const auto& [node, object] : instances.placed)
                file.placed[node] = elements.at(content->all<QVXObject>().find(object.view()));
            if (const auto* const presentations = dynamic_cast<QVXContentPresentationResource*>(resource))
                presentations->eachNode([&](const QVXContentPresentationNode& each) {
                    const auto& node = dynamic_cast<const QVXContentPresentationReferenceNode&>(each);
                    file.shown.emplace_back(
                        elements.at(content->all<QVXObject>().find(node.contentElementRefs().view())),
                        targetOf(node.resourceURI()));
                });
        }
    }
    return sheets;
}

void EditingSession::open(
    Package& package, const std::string& path, const QVXString& password, const std::vector<Sheet*>& sheets)
{
    package.sheets.clear();
    package.reader = std::make_unique<QVXPackageReader>(fileOf(path), password);
    for (std::size_t i = 0; i < sheets.size(); ++i)
        package.sheets.push_back({package.reader->getManifest()->sections().at(i), sheets[i]});
}

// Writes one package, or both as one, and compares the result with the model. Then continues with the new package or
// with the old one.
void EditingSession::write()
{
    Package& package = anyPackage();
    const std::string path = folder() / std::to_string(&package - packages_);
    const QVXString password(coin() ? u"secret" : u"");
    std::vector<const Sheet*> expected;
    std::vector<OpenSheet> sheetsToWrite = package.sheets;
    if (!coin()) std::ranges::copy(packages_[&package == packages_].sheets, std::back_inserter(sheetsToWrite));
    const auto writer = writerOf(coin(), path, password);
    for (const auto& [section, sheet, isRead] : sheetsToWrite) {
        if (std::ranges::count(expected, sheet->title, &Sheet::title) > 0) { // sheets are compared by title
            sheet->title = newText("title ");
            section->setTitle(wide(sheet->title));
        }
        expected.push_back(sheet);
        for (const auto& [role, file] : sheet->files) // new bytes can be read only once
            if (QVXResource* const resource = section->findResourcesByRole(wide(role)).get();
                !file->bytes.empty() && !resource->isStored())
                resource->setInputStream(streamOf(file->bytes), file->bytes.size());
        writer->addSection(section);
    }
    const int merge = below(3);
    writer->setContentMergeMode(merge);
    ::write(*writer);
    ++written_;
    const std::vector<Sheet*> found = sheetsIn(path, password);
    const Texts actual = contentsOf({found.begin(), found.end()}, 0);
    Texts missing = contentsOf(expected, merge), unexpected;
    for (const auto& [place, text] : actual)
        if (const auto here = missing.find(place);
            here != missing.end() && (here->second == text || here->second == "anything"))
            missing.erase(here);
        else
            unexpected.emplace(place, text);
    if (!missing.empty() || !unexpected.empty()) {
        for (const auto& [place, text] : missing)
            std::cerr << "Expected: " << place << ": " << text << '\n';
        for (const auto& [place, text] : unexpected)
            std::cerr << "Found: " << place << ": " << text << '\n';
        throw std::logic_error("The written package differs from the model");
    }
    if (found.size() <= maxSheets && coin()) open(package, path, password, found);
}

void EditingSession::run()
{
    for (const int i : {0, 1}) {
        const std::string path = folder() / ("start" + std::to_string(i));
        open(packages_[i], path, {}, sheetsIn(path, {}));
    }
    try {
        for (int steps = 0; bytes_ != end_ && steps < 100 && written_ < 8; ++steps) { // to limit the time
            const Operation& operation = operations[*bytes_++ % std::size(operations)];
            log_ += std::string("\n") + operation.name;
            try {
                (this->*operation.run)();
            } catch (const NothingToDo&) {
            }
        }
        bytes_ = end_;
        write(); // the last changes
    } catch (const std::exception& error) {
        std::cerr << error.what() << ", after these operations and the numbers that they chose:" << log_ << '\n';
        std::abort();
    }
}

}

// Runs faster if the sanitizer keeps less deleted memory.
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=4"; }

// Writes the two packages to start with, and adds random inputs to the first folder on the command line.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    for (const int i : {0, 1}) {
        const auto writer = writerOf(i, folder() / ("start" + std::to_string(i)));
        writer->addSection(fullSheet(*writer, i + 1));
        write(*writer);
    }
    std::mt19937 random;
    for (int number = 0; *count > 1 && number < 100; ++number) {
        std::string input(1 + random() % 100, '\0');
        std::ranges::generate(input, [&] { return static_cast<char>(random()); });
        writeFile((*arguments)[1] + ("/" + std::to_string(number)), input);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    EditingSession(bytes, size).run();
    return 0;
}
