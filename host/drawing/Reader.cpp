#include "host/drawing/Reader.h"
#include "host/api/Images.h"
#include "host/api/Paths.h"
#include "host/drawing/Attributes.h"
#include "host/drawing/Fields.h"
#include "host/drawing/Hatch.h"
#include "host/drawing/LinkCosts.h"
#include "host/drawing/Links.h"
#include "host/drawing/Paper.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <expat.h>
#include <set>

// Since version 2.9, Expat deprecates the functions that return positions. Debian 12 does not have their successors.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace host {
namespace {

constexpr size_t maxLinkDepth = 16; // levels of linked drawings

// Drawings that link to each other in a circle may be read several times (see linkedDrawing), but only as long as the
// bytes read so far, multiplied by the number of circles, are below this limit.
constexpr uint64_t rereadLimit = 32 << 20;

constexpr size_t charactersPerStroke = 16; // longer texts count as several strokes
constexpr int maxWarnings = 20;            // for a drawing and its linked ones; nobody would read more

using ReadError = std::runtime_error;

const std::string tooManyStrokes = "more than " + std::to_string(maxStrokes / 1'000'000) + " million strokes";

// The warnings that were shown, each with the state of the drawing's file at that time. Many commands read a drawing
// again. They repeat a warning only after the file has changed.
struct ShownWarnings {
    std::map<ZqString, ZqFileState> shown;
};

// What a drawing and its linked drawings share while they are read.
struct SharedState {
    ZqDbObjectId shownIn; // model space of the drawing that is opened
    uint64_t bytes = 0;
    ZqArray<ZqString> open; // the drawings that are being read, each linked by the one before
    uint64_t circles = 0;   // links that were left out because they are circular or nested too deeply
    int warnings = 0;
    std::map<ZqString, std::shared_ptr<ZqDbDatabase>> linked;
    std::map<ZqString, ZqFileState> files; // as they were before they were read
};

class Reader {
public:
    Reader(ZqDbDatabase& drawing, ZqText path, SharedState& shared);
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    void read(); // throws a ReadError that begins with file and line
    void readLinks();

private:
    struct Element {
        std::string_view name;
        unsigned inside;
        unsigned place;
        void (Reader::*start)();
    };
    static const ZqArray<Element>& elements();
    template<class T> static Element elementOf(const EntityElement<T>& entity);

    void parse(const std::string& bytes);
    std::string syntaxError(std::string_view bytes) const; // why the parser has stopped
    void startElement(const char* name, const char** attributes);
    void endElement();
    void characters(std::string_view some);
    void finish();
    void fitLinks();

    void startDrawing();
    void startVariable();
    void startLinetype();
    void startTextStyle();
    void startMaterial();
    void startLayer();
    void startBlock();
    void startFile();
    void startPageSetup();
    void startLayout();
    void startView();
    void startHomeView();
    void startExtension();
    template<class T> void startEntity();

    template<class T> T& record(Kind kind);
    template<class T> T& addNamed(ZqDbObjectId dictionary, Kind kind, std::unique_ptr<T> object);
    template<class T> T& entity();

    // Checks an entity whose attributes were read, and counts how much there is to draw.
    void finishEntity(ZqDbEntity&) {}
    void finishEntity(ZqDbPolyline& line);
    void finishEntity(ZqDbHatch& hatch) { count({uint64_t(strokesOf(hatch)), 0}); }
    void finishEntity(ZqDb3dSolid& shell) { count({shell.faces.size(), 0}); }
    void finishEntity(ZqDbPolygonMesh& mesh);
    void finishEntity(ZqDbText& text);
    void finishEntity(ZqDbBlockReference& insert);
    void finishEntity(ZqDbViewport& viewport);
    void count(const Contents::Cost& cost);

    // Checks plot settings whose attributes were read, and sets the size of a paper that the host knows by name.
    void finishPlotSettings(ZqDbPlotSettings& settings) const;

    void checkSlant(double angle) const;
    std::shared_ptr<ZqDbDatabase> linkedDrawing(const ZqString& path);

    long line() const { return parser_ ? long(XML_GetCurrentLineNumber(parser_)) : 0; }
    void warn(const std::string& what) const;
    std::string at(long line) const
    {
        return QVXCore::toUtf8(path_) + (line > 0 ? ':' + std::to_string(line) : "") + ": ";
    }

    ZqDbDatabase& drawing_;
    Contents& contents_;
    const ZqString path_;
    SharedState& shared_;
    XML_Parser parser_ = nullptr;
    std::string problem_;

    Names names_;
    Attributes attributes_{names_};
    ZqArray<unsigned> places_{place::top};

    ZqDbBlockTableRecord* space_ = nullptr; // the block or layout contents to which entities are added
    Contents::Cost cost_;                   // of the entities so far
    ZqDbLayout* layout_ = nullptr;
    bool hasCurrentLayout_ = false;
    std::set<const DrawingVariable*> variables_; // those that the file has set so far
    ZqDbBlockReference* insert_ = nullptr;
    ZqDbText* textEntity_ = nullptr;
    std::string characters_; // the text inside textEntity_ so far

    // An object that is checked at the end of the file, and its line for the error message.
    struct PendingCheck {
        long line;
        ZqDbObjectId id;
    };
    uint64_t highestHandle_ = 0;
    ZqArray<PendingCheck> handlesOutOfOrder_; // only these may be duplicates
    ZqArray<PendingCheck> sheets_;
};

template<class T> Reader::Element Reader::elementOf(const EntityElement<T>& entity)
{
    constexpr bool isText = std::is_base_of_v<ZqDbText, T>, isInsert = std::is_same_v<ZqDbBlockReference, T>;
    const unsigned place = isText ? place::text : isInsert ? place::insert : place::leaf;
    return {entity.name, entity.inside, place, &Reader::startEntity<T>};
}

const ZqArray<Reader::Element>& Reader::elements()
{
    using namespace place;
    static const auto all = std::apply(
        [](const auto&... entities) {
            return ZqArray<Element>{
                elementOf(entities)...,
                {"material", drawing, leaf, &Reader::startMaterial},
                {"layer", drawing, leaf, &Reader::startLayer},
                {"linetype", drawing, leaf, &Reader::startLinetype},
                {"textstyle", drawing, leaf, &Reader::startTextStyle},
                {"block", drawing, block, &Reader::startBlock},
                {"file", drawing, leaf, &Reader::startFile},
                {"pagesetup", drawing | extension, leaf, &Reader::startPageSetup},
                {"layout", drawing, layout, &Reader::startLayout},
                {"view", layout, leaf, &Reader::startView},
                {"homeview", layout, leaf, &Reader::startHomeView},
                {"extension", layout, extension, &Reader::startExtension},
                {"variable", drawing, leaf, &Reader::startVariable},
                {"drawing", top, drawing, &Reader::startDrawing},
            };
        },
        entityElements);
    return all;
}

Reader::Reader(ZqDbDatabase& drawing, ZqText path, SharedState& shared)
    : drawing_(drawing),
      contents_(drawing.contents()),
      path_(path),
      shared_(shared)
{
    const auto& linetypes = contents_.tables[Contents::linetypes];
    for (const ZqDbObjectId id : linetypes)
        names_.addKnown(Contents::linetypes, contents_.get<ZqDbLinetypeTableRecord>(id).name, id, false);
    names_.addKnown(Contents::textStyles, u"Standard", contents_.tables[Contents::textStyles].front(), true);
    names_.addKnown(Contents::materials, u"ByLayer", drawing.byLayerMaterial, false);
    names_.addKnown(Contents::layers, u"0", drawing.layerZero, true);
    names_.addKnown(Contents::layouts, u"Model", drawing.currentLayout, true);
}

void Reader::read()
{
    drawing_.fileName = absolutePath(path_, {});
    shared_.files[drawing_.fileName] = ZqFileState::of(drawing_.fileName);
    std::string bytes;
    try {
        bytes = wholeFile(path_, maxDrawingSize - shared_.bytes);
    } catch (const ReadError& error) {
        throw ReadError(QVXCore::toUtf8(path_) + ": " + error.what());
    }
    // Without a hash, QSAVE does not save the drawing back to the pipe that it came from.
    std::error_code ignored;
    if (!std::filesystem::is_fifo(zqNativePath(path_), ignored))
        contents_.hashes[drawing_.fileName] = std::hash<std::string>()(bytes);
    shared_.bytes += bytes.size();
    parse(bytes);
    finish();
}

void Reader::readLinks()
{
    for (const ZqDbObjectId id : contents_.tables[Contents::blocks]) {
        auto& block = contents_.get<ZqDbBlockTableRecord>(id);
        if (block.isFromExternalReference()) block.externalDatabase = linkedDrawing(block.activePathName);
    }
    fitLinks();
}

void Reader::parse(const std::string& bytes)
{
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate("UTF-8"), XML_ParserFree);
    if (!parser) throw std::bad_alloc();
    parser_ = parser.get();

    // No exception may pass through the parser.
    static constexpr auto guarded = [](void* user, auto&& work) {
        Reader& reader = *static_cast<Reader*>(user);
        if (!reader.problem_.empty()) return;
        try {
            work(reader);
        } catch (const std::exception& error) {
            reader.problem_ = reader.at(reader.line()) + error.what(); // a stopped parser would report a later line
            XML_StopParser(reader.parser_, XML_FALSE);
        }
    };
    XML_SetUserData(parser_, this);
    XML_SetElementHandler(
        parser_,
        [](void* user, const char* name, const char** attributes) {
            guarded(user, [&](Reader& reader) { reader.startElement(name, attributes); });
        },
        [](void* user, const char*) { guarded(user, [](Reader& reader) { reader.endElement(); }); });
    XML_SetCharacterDataHandler(parser_, [](void* user, const char* some, int length) {
        guarded(user, [&](Reader& reader) { reader.characters({some, size_t(length)}); });
    });
    XML_SetStartDoctypeDeclHandler(parser_, [](void* user, const char*, const char*, const char*, int) {
        guarded(user, [](Reader&) { throw ReadError("document type declarations are not allowed"); });
    });
    XML_SetProcessingInstructionHandler(parser_, [](void* user, const char*, const char*) {
        guarded(user, [](Reader&) { throw ReadError("processing instructions are not allowed"); });
    });

    if (XML_Parse(parser_, bytes.data(), int(bytes.size()), true) != XML_STATUS_OK)
        throw ReadError(problem_.empty() ? at(line()) + syntaxError(bytes) : problem_);
    parser_ = nullptr; // warnings after this have no line
}

std::string Reader::syntaxError(std::string_view bytes) const
{
    const XML_Error code = XML_GetErrorCode(parser_);
    if (code == XML_ERROR_INVALID_TOKEN) { // the parser has stopped at the invalid character
        const std::string_view rest = bytes.substr(size_t(XML_GetCurrentByteIndex(parser_)));
        const std::string error = textError(rest.substr(0, rest.find_first_of("\r\n")));
        if (!error.empty()) return error;
    }
    return std::string("not valid XML: ") + XML_ErrorString(code);
}

void Reader::startElement(const char* name, const char** attributes)
{
    const auto element = std::ranges::find(elements(), name, &Element::name);
    if (element == elements().end()) throw ReadError("unknown element " + inQuotes(name));
    if (!(element->inside & places_.back())) throw ReadError(inQuotes(name) + " is not allowed here");
    places_.push_back(element->place);

    attributes_.start(attributes);
    (this->*element->start)();
    attributes_.finish();
}

void Reader::endElement()
{
    const unsigned place = places_.back();
    places_.pop_back();
    if (place == place::text) {
        textEntity_->text = QVXCore::toUtf16(characters_);
        count({characters_.size() / charactersPerStroke, 0});
        characters_.clear();
    } else if (place & (place::block | place::layout))
        contents_.costs[space_->objectId()] = cost_;
}

void Reader::characters(std::string_view some)
{
    if (places_.back() == place::text)
        characters_ += some;
    else if (some.find_first_not_of(" \t\n") != some.npos)
        throw ReadError("text is not allowed here");
}

void Reader::finish()
{
    if (const ZqDbObjectId duplicate = contents_.assignHandles(); !duplicate.isNull())
        for (const auto& [line, id] : handlesOutOfOrder_)
            if (id == duplicate)
                throw ReadError(at(line) + "the handle " + QVXCore::toUtf8(id.handle()) + " occurs twice");

    for (const auto& [line, id] : sheets_)
        if (strokesWithoutLinks(contents_.get<ZqDbLayout>(id)) > maxStrokes)
            throw ReadError(at(line) + "the viewports of this layout show " + tooManyStrokes);
    fitLinks();
}

void Reader::fitLinks()
{
    for (const ZqString& path : leaveOutLargeLinks(drawing_))
        warn(QVXCore::toUtf8(path) + ": too large to be drawn here; the linked drawing is left out");
}

void Reader::startDrawing()
{
    const std::string_view version = attributes_.takeRequired("version");
    if (version != "1") throw ReadError("drawings of version " + inQuotes(version) + " are not supported");
    attributes_.optional("units", Words{drawing_.insunits, lengthWords}, "");
}

void Reader::startVariable()
{
    const std::string_view name = attributes_.takeRequired("name");
    const auto variable = std::ranges::find_if(drawingVariables,
        [name = QVXCore::toUtf16(name)](const auto& known) { return zqStricmp(name, known.name) == 0; });
    if (variable == std::end(drawingVariables)) throw ReadError("unknown variable " + inQuotes(name));
    if (!variables_.insert(variable).second) warn(inQuotes(name) + " is set twice; the last value applies");
    attributes_.required("value", Whole{drawing_.*variable->value, variable->min, variable->max});
}

template<class T> T& Reader::record(Kind kind)
{
    const std::string_view name = attributes_.takeRequired("name");
    ZqDbObjectId& id = names_.define(kind, name);
    if (id.isNull()) id = contents_.makeRecord<T>(kind, QVXCore::toUtf16(name)).objectId();
    T& record = contents_.get<T>(id);
    fields(attributes_, record);
    return record;
}

void Reader::startLinetype()
{
    const auto& dashes = record<ZqDbLinetypeTableRecord>(Contents::linetypes).dashes;
    if (dashes.empty()) return;
    if (std::ranges::all_of(dashes, [](double dash) { return dash == 0; }))
        throw ReadError("\"dashes\" must contain a length other than 0");
    if (std::ranges::all_of(dashes, [](double dash) { return dash < 0; }))
        warn("the pattern has only gaps, so its lines are invisible");
}

void Reader::startTextStyle()
{
    const auto& style = record<ZqDbTextStyleTableRecord>(Contents::textStyles);
    if (style.xScale == 0) warn("a width of 0 makes the characters invisible");
    checkSlant(style.obliquingAngle);
}

void Reader::checkSlant(double angle) const
{
    if (std::cos(angle) < 1e-6) warn("characters that are slanted by 90 degrees or more cannot be read");
}

void Reader::startMaterial()
{
    auto& material = record<ZqDbMaterial>(Contents::materials);
    for (ZqCmColor* const color : {&material.diffuse, &material.ambient, &material.specular}) {
        if (!color->isByBlock()) continue;
        warn("a material cannot have the colour \"byblock\"; \"bylayer\" is used instead");
        *color = {};
    }
}

void Reader::startLayer()
{
    auto& layer = record<ZqDbLayerTableRecord>(Contents::layers);
    if (layer.linetypeObjectId == drawing_.byLayerLinetype || layer.linetypeObjectId == drawing_.byBlockLinetype) {
        warn("a layer cannot have the linetype ByLayer or ByBlock; Continuous is used instead");
        layer.linetypeObjectId = drawing_.continuousLinetype;
    }
    if (layer.color.isByLayer() || layer.color.isByBlock() || layer.transparency.isByLayer() ||
        layer.transparency.isByBlock() || layer.lineWeight == zqWeightByLayer || layer.lineWeight == zqWeightByBlock)
        throw ReadError("a layer cannot have the value \"bylayer\" or \"byblock\"");
}

void Reader::startBlock()
{
    space_ = &record<ZqDbBlockTableRecord>(Contents::blocks);
    cost_ = {};
    if (!space_->isFromExternalReference()) return;
    places_.back() = place::leaf;
    space_->activePathName = findReferencedFile(space_->pathName, folderOf(drawing_.fileName));
    if (!drawing_.readsLinks) return;
    space_->externalDatabase = linkedDrawing(space_->activePathName);
}

template<class T> T& Reader::addNamed(ZqDbObjectId dictionary, Kind kind, std::unique_ptr<T> object)
{
    const std::string_view name = attributes_.takeRequired("name");
    ZqDbObjectId& id = names_.define(kind, name);
    auto& entries = contents_.get<ZqDbDictionary>(dictionary).entries;
    entries.emplace_back(QVXCore::toUtf16(name), ZqDbObjectId{});
    const uint64_t handle = contents_.handleFor(contents_.handleOf(dictionary), entries.back().first);
    id = entries.back().second = contents_.add(std::move(object), handle);
    return contents_.get<T>(id);
}

void Reader::startFile()
{
    int kind = 0;
    attributes_.required("kind", Words{kind, fileWords});
    const auto& dictionaries = contents_.get<ZqDbDictionary>(drawing_.namedObjectsDictionary).entries;
    auto& file =
        addNamed(dictionaries[kind].second, Kind(Contents::images + kind), std::make_unique<ZqDbFileReference>());
    fields(attributes_, file);
    // An image that is found only in the texture folders is not reported: it may belong to a material. A sheet that
    // shows it reports by itself that it is missing.
    const bool isKnown = file.load() == zqOk || !zqFindTexture(file.activeFileName).empty();
    if (!isKnown) warn(QVXCore::toUtf8(file.sourceFileName) + " was not found");
}

void Reader::startPageSetup()
{
    const bool isOverride = places_[places_.size() - 2] == place::extension;
    bool model = isOverride && layout_->modelType;
    attributes_.optional("model", model, "");
    auto settings = std::make_unique<ZqDbPlotSettings>(model);
    fields(attributes_, *settings);
    finishPlotSettings(*settings);
    if (isOverride)
        addNamed(layout_->extensionDictionary(), Contents::overrides, std::move(settings));
    else {
        auto& setup = addNamed(drawing_.plotSettingsDictionary, Contents::pageSetups, std::move(settings));
        setup.plotSettingsName = contents_.get<ZqDbDictionary>(drawing_.plotSettingsDictionary).entries.back().first;
    }
}

void Reader::startLayout()
{
    const std::string_view name = attributes_.takeRequired("name");
    ZqDbObjectId& id = names_.define(Contents::layouts, name);
    if (id.isNull()) id = contents_.makeLayout(QVXCore::toUtf16(name), false).objectId();
    layout_ = &contents_.get<ZqDbLayout>(id);
    space_ = &contents_.get<ZqDbBlockTableRecord>(layout_->blockTableRecordId);
    cost_ = {};
    places_.back() = layout_->modelType ? place::modelSpace : place::sheet;
    if (!layout_->modelType) sheets_.push_back({line(), id});

    ZqDbObjectId setup;
    attributes_.optional("pagesetup", Contents::pageSetups, setup, "");
    if (!setup.isNull()) layout_->copyFrom(contents_.find(setup));
    const bool model = layout_->modelType;
    const ZqDbPlotSettings before(*layout_);
    layout_->paperWidth = layout_->paperHeight = 0;
    fields(attributes_, *layout_);
    const bool hasPaper = !layout_->canonicalMediaName.empty(), hadPaper = !before.canonicalMediaName.empty();

    // The layout inherits a custom paper size from its page setup. The size of a standard paper is not inherited: it
    // belongs to the paper's name, and the layout may have another paper.
    const bool hasCustomPaper = !findPaper(before.canonicalMediaName);
    if (layout_->paperWidth == 0 && hasPaper == hadPaper && hasCustomPaper) {
        layout_->paperWidth = before.paperWidth;
        layout_->paperHeight = before.paperHeight;
        const ZqString &name = layout_->canonicalMediaName, &inherited = before.canonicalMediaName;
        if (zqStricmp(name, inherited) != 0 && !findPaper(name))
            warn("the paper " + inQuotes(QVXCore::toUtf8(name)) + " gets the size of " +
                inQuotes(QVXCore::toUtf8(inherited)) + ", because \"paper\" is missing");
    }
    if (layout_->modelType != model) throw ReadError("the layout \"Model\" is model space, and no other layout can be");
    finishPlotSettings(*layout_);

    bool current = false;
    attributes_.optional("current", current, "");
    if (!current) return;
    if (hasCurrentLayout_) throw ReadError("only one layout can be current");
    hasCurrentLayout_ = true;
    drawing_.currentLayout = id;
}

void Reader::finishPlotSettings(ZqDbPlotSettings& settings) const
{
    const ZqString& name = settings.canonicalMediaName;
    const auto& window = settings.window;
    if (settings.plotType == settings.windowArea && (window[0] == window[2] || window[1] == window[3]))
        warn("to plot a window, \"window\" must give its corners");
    if (const Paper* const paper = findPaper(name)) {
        if (const char* const own = attributes_.find("paper"); own && *own)
            warn("the size of the paper " + inQuotes(QVXCore::toUtf8(name)) + " is known, so \"paper\" is ignored");
        settings.paperWidth = paper->width;
        settings.paperHeight = paper->height;
    } else if (!name.empty() && settings.paperWidth == 0)
        throw ReadError(
            "the size of the paper " + inQuotes(QVXCore::toUtf8(name)) + " is not known; give it in \"paper\"");
}

void Reader::startView()
{
    if (!layout_->modelType) throw ReadError("only the layout \"Model\" can have a view");
    viewFields(attributes_, contents_.get<ZqDbViewport>(layout_->viewports.front()));
}

void Reader::startHomeView()
{
    if (!layout_->modelType || !drawing_.homeView.isNull())
        throw ReadError("only the layout \"Model\" can have a home view, and only one");
    auto& view = contents_.make<ZqDbViewport>(Contents::handleFor(contents_.handleOf(layout_->objectId()), u"Home"));
    viewFields(attributes_, view);
    drawing_.homeView = view.objectId();
}

void Reader::startExtension()
{
    if (!layout_->extensionDictionary().isNull()) throw ReadError("a layout can have only one extension");
    layout_->createExtensionDictionary();
    names_.forget(Contents::overrides);
}

template<class T> T& Reader::entity()
{
    uint64_t handle = 0;
    if (const char* const digits = attributes_.take("handle"))
        if (!readNumber(digits, handle, 16) || handle == 0 || handle >= Contents::firstNamedHandle)
            throw ReadError("handle=" + inQuotes(digits) + ": not a hexadecimal number from 1 to FFFFFFFFFF");
    auto made = std::make_unique<T>();
    T& entity = *made;
    entityFields(attributes_, entity);
    fields(attributes_, entity);
    if (entity.layerId.isNull()) entity.layerId = drawing_.layerZero;
    if (entity.linetypeId.isNull()) entity.linetypeId = drawing_.byLayerLinetype;
    if (entity.materialId.isNull()) entity.materialId = drawing_.byLayerMaterial;

    const ZqDbObjectId id = contents_.add(std::move(made), handle);
    if (handle > highestHandle_)
        highestHandle_ = handle;
    else if (handle != 0)
        handlesOutOfOrder_.push_back({line(), id});
    return entity;
}

template<class T> void Reader::startEntity()
{
    T& made = entity<T>();
    (std::is_same_v<T, ZqDbAttribute> ? insert_->attributes : space_->entities).push_back(made.objectId());
    count({1, 0});
    finishEntity(made);
}

void Reader::count(const Contents::Cost& cost)
{
    cost_.strokes += cost.strokes;
    cost_.depth = std::max(cost_.depth, cost.depth);
    if (cost_.strokes > maxStrokes) throw ReadError("this block or layout shows " + tooManyStrokes);
    if (cost_.depth > maxBlockDepth) throw ReadError("too many blocks inside each other");
}

void Reader::finishEntity(ZqDbPolyline& line)
{
    if (attributes_.find("widths") && attributes_.find("width"))
        warn("\"width\" is ignored, because \"widths\" is given");
    count({line.vertices.size(), 0});
}

void Reader::finishEntity(ZqDbText& text)
{
    textEntity_ = &text;
    if (!text.field.empty()) contents_.fieldTexts.push_back(text.objectId());
    checkSlant(text.oblique);
}

void Reader::finishEntity(ZqDbPolygonMesh& mesh)
{
    if (mesh.points.size() % mesh.columns != 0)
        throw ReadError("the number of points must be a multiple of \"columns\"");
    count({2 * mesh.points.size(), 0});
}

void Reader::finishEntity(ZqDbBlockReference& insert)
{
    insert_ = &insert;
    if (insert.blockTableRecord == space_->objectId())
        warn("the block " + inQuotes(QVXCore::toUtf8(space_->name)) + " contains itself, and is left out there");
    else {
        const Contents::Cost& shown = contents_.costs[insert.blockTableRecord];
        count({shown.strokes, shown.depth + 1});
    }
}

void Reader::finishEntity(ZqDbViewport& viewport)
{
    layout_->viewports.push_back(viewport.objectId());
    viewport.number = int(layout_->viewports.size());
}

std::shared_ptr<ZqDbDatabase> Reader::linkedDrawing(const ZqString& path)
{
    auto& open = shared_.open;
    const bool isCircle =
        std::ranges::any_of(open, [&path](const ZqString& outer) { return zqIsSameFile(outer, path); });
    if (isCircle || open.size() > maxLinkDepth) {
        ++shared_.circles;
        warn(QVXCore::toUtf8(path) + " is left out here, because " +
            (isCircle ? "it would contain itself" : "too many linked drawings are inside each other"));
        return nullptr;
    }

    const auto [entry, isNew] = shared_.linked.try_emplace(path);
    if (!isNew) return entry->second;
    open.push_back(path);
    const uint64_t circles = shared_.circles;
    try {
        std::error_code ignored;
        const auto status = std::filesystem::status(zqNativePath(path), ignored);
        if (exists(status) && !is_regular_file(status)) // reading a pipe or a terminal might never end
            throw ReadError(QVXCore::toUtf8(path) + ": not a regular file");
        auto linked = std::make_shared<ZqDbDatabase>();
        linked->contents().shownIn = shared_.shownIn;
        Reader(*linked, path, shared_).read();
        entry->second = std::move(linked);
    } catch (const std::exception& error) {
        warn(std::string(error.what()) + "; the linked drawing is left out");
    }
    open.pop_back();
    const auto linked = entry->second;

    // The drawing lacks a link that is circular or nested too deeply here, but maybe not where another drawing links to
    // it. So it is read again there.
    const bool lacksLinks = shared_.circles != circles;
    if (lacksLinks && shared_.circles * shared_.bytes < rereadLimit) shared_.linked.erase(entry);
    return linked;
}

void Reader::warn(const std::string& what) const
{
    if (!drawing_.originalFileName.empty()) return; // a temporary copy: the user was told when the original was opened
    const ZqString text = QVXCore::toUtf16(at(line()) + what);
    const ZqFileState state = ZqFileState::of(drawing_.fileName);
    const auto [shown, isNew] = singleton<ShownWarnings>().shown.try_emplace(text, state);
    if (!isNew && std::exchange(shown->second, state) == state) return;
    if (++shared_.warnings <= maxWarnings) terminal().printError(text);
}

}

ZqStatus readDrawing(ZqDbDatabase& drawing, ZqText path)
{
    SharedState shared;
    shared.shownIn = drawing.modelSpace;
    const auto original = originals().find(ZqString(path));
    drawing.originalFileName = original == originals().end() ? ZqString() : original->second;
    // In a temporary copy, a link to the original counts as circular: it would show the drawing without the unsaved
    // changes.
    shared.open.push_back(drawing.originalFileName.empty() ? absolutePath(path, {}) : drawing.originalFileName);
    try {
        Reader(drawing, path, shared).read();
        drawing.contents().files = std::move(shared.files);
        return zqOk;
    } catch (const std::exception& error) {
        terminal().printError(QVXCore::toUtf16(error.what()));
        return zqFailed;
    }
}

void readLinks(ZqDbDatabase& drawing)
{
    SharedState shared;
    shared.shownIn = drawing.modelSpace;
    shared.open.push_back(originalFileOf(drawing));
    Reader(drawing, drawing.fileName, shared).readLinks();
    auto& files = drawing.contents().files;
    shared.files[drawing.fileName] = files[drawing.fileName]; // the drawing itself was not read again
    files = std::move(shared.files);
}

}

size_t zqFileHash(ZqText path)
{
    const int64_t size = ZqFileState::of(path).size;
    if (size <= 0 || size > int64_t(host::maxDrawingSize)) return 0; // a pipe has no size
    try {
        return std::hash<std::string>()(host::wholeFile(path, uint64_t(size)));
    } catch (const std::runtime_error&) {
        return 0;
    }
}
