#include "host/plot/PageSink.h"
#include "DrawnPage.h"
#include "WriteLimit.h"
#include "host/plot/Cairo.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/Image.h"
#include "host/plot/ImageReader.h"
#include "host/plot/ImageWriter.h"
#include "host/plot/PdfFinisher.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <cairo-pdf.h>
#include <cstdio>
#include <jpeglib.h>
#include <png.h>

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

namespace {

constexpr double pixelTolerance = 0.21; // in millimetres; viewers align letters and images to whole pixels

}

TEST(PageSink, drawsLinesAndAreasInTheRightPlace)
{
    const TempFolder folder;
    DisplayList page = a4();
    page.dashes = {{6, 3}, {0.01, 49.999}};
    page.clips = {{100, 100, 120, 120}};
    add(page, DisplayList::stroke, {.color = 0x0000FF, .width = 2}, {{20, 20}, {70, 20}});
    add(page, DisplayList::stroke, {.width = 0.5, .dashes = 0}, {{20, 40}, {70, 40}});
    add(page, DisplayList::stroke, {.width = 4, .dashes = 1}, {{20, 140}, {70.019, 140}});
    add(page, DisplayList::closedStroke, {.width = 2, .angular = true}, {{20, 60}, {40, 60}, {40, 80}, {20, 80}});
    add(page, DisplayList::closedStroke, {.width = 2, .angular = true}, {{120, 160}, {180, 160}, {120, 165}});
    add(page, DisplayList::stroke, {.width = 2, .angular = true}, {{120, 180}, {180, 180}, {120, 185}});
    add(page, DisplayList::stroke, {.opacity = 0.5, .width = 2, .angular = true, .dashes = 0},
        {{20, 180}, {70, 180}, {20, 185}});
    add(page, DisplayList::stroke, {.width = 2, .angular = true, .dashes = 0}, {{230, 140}, {280, 140}});
    add(page, DisplayList::stroke, {.width = 2, .angular = true, .dashes = 0}, {{230, 140}, {280, 140}, {230, 145}});
    add(page, DisplayList::closedStroke, {.width = 0.5, .dashes = 0}, {{290, 40}, {270, 40}, {270, 50}, {290, 50}});
    add(page, DisplayList::fill, {.color = 0xFF0000, .clip = 0}, {{0, 0}, {297, 0}, {297, 210}, {0, 210}});
    add(page, DisplayList::fill, {.opacity = 0.5}, {{200, 20}, {250, 20}, {250, 50}, {200, 50}});
    add(page, DisplayList::stroke, {.width = 3}, {{200, 100}, {200, 100}});
    for (const std::string& file : writeAllFormats(page, folder)) {
        SCOPED_TRACE(file);
        const PdfPage rendered(file);
        expectInk(rendered, {0, 0, 100, 30}, {19, 19, 71, 21});
        EXPECT_EQ(rendered.color(50, 20), 0xFF0000u);
        expectInk(rendered, {24, 35, 28, 45}, {24, 39.75, 26.25, 40.25}); // the first dash, then a gap
        expectInk(rendered, {50, 130, 90, 150}, {68, 138, 72, 142});      // a dot at the very end
        expectInk(rendered, {0, 50, 99, 90}, {19, 59, 41, 81});
        EXPECT_EQ(rendered.color(19.2, 59.2), 0u);                          // a sharp corner
        expectInk(rendered, {99, 150, 220, 170}, {119, 159, 180.1, 166.1}); // long tips of corners are cut off
        expectInk(rendered, {99, 170, 220, 200}, {119.9, 179, 180.1, 186});
        expectInk(rendered, {0, 170, 99, 200}, {19.9, 179, 70.1, 186});      // also on dashed lines
        expectInk(rendered, {225, 130, 297, 160}, {229.9, 139, 280.1, 146}); // even if they could be joined to one path
        expectInk(rendered, {281.5, 35, 287, 45}, {283.75, 39.75, 287, 40.25}); // the first dash of a rectangle
        expectInk(rendered, {80, 90, 150, 150}, {100, 100, 120, 120});
        EXPECT_EQ(rendered.color(110, 110), 0x0000FFu);
        EXPECT_NEAR(int(rendered.color(220, 30) & 0xFF), 128, 2);
        expectInk(rendered, {190, 90, 210, 110}, {198.5, 98.5, 201.5, 101.5}); // a dot
    }
}

TEST(PageSink, textCanBeSearched)
{
    const TempFolder folder;
    DisplayList page = a4();
    // The last characters may be missing in all fonts.
    addText(page, u"Küche,\n14 m², Κουζίνα, Кухня, ffi, 漢字\xFFFF", 20, 30);
    addText(page, u"E", 20, 60);
    addText(page, u"{14}", 20, 90);
    addText(page, u"Tür שלום עולם مرحبا بالعالم", 20, 120);
    addText(page, u"Wide\u2028office\u0085", 20, 150);
    const std::string file = folder / "page.pdf";
    for (const bool layers : {true, false})
        EXPECT_NE(
            pdfText(pdfOf(page, file, layers)).find("Küche, 14 m², Κουζίνα, Кухня, ffi, 漢字"), std::string::npos);
    const std::string xps = xpsOf(page, folder / "page.xps");
    for (const char* const text :
        {"Küche, 14 m², Κουζίνα, Кухня, ffi, 漢字", "שלום עולם", "مرحبا بالعالم", "Wide office"})
        EXPECT_NE(xpsText(xps).find(text), std::string::npos) << text;
    // XPS viewers would take a text that starts with "{" for a markup extension, so "{}" must precede it.
    EXPECT_NE(host::createPageMarkup(page, false).text.find("UnicodeString=\"{}{14}"), std::string::npos);
    for (const std::string& shown : {file, xps}) {
        const PdfPage::Box capital = PdfPage(shown).ink({10, 55, 50, 80});
        EXPECT_NEAR(capital.bottom, 60, pixelTolerance);
        EXPECT_NEAR(capital.top, 65, pixelTolerance);
    }
}

TEST(PageSink, hugeLettersAreShown)
{
    const TempFolder folder;
    DisplayList page = a4();
    addText(page, u"I", -100, -200);
    page.texts[0].matrix.xx = page.texts[0].matrix.yy = 1000;
    for (const std::string& output : writeAllFormats(page, folder))
        EXPECT_GT(PdfPage(output).ink({0, 0, 297, 210}).top, 209) << output;
}

TEST(PageSink, layersCanBeHidden)
{
    const TempFolder folder;
    DisplayList page = a4();
    page.layers = {u"Notes", u"Wände", u"0"};
    add(page, DisplayList::stroke, {.width = 2, .layer = 1}, {{20, 20}, {70, 20}});
    addText(page, u" ", 20, 40); // draws nothing, but must not mix up the layers
    add(page, DisplayList::stroke, {.width = 2, .layer = 2}, {{20, 60}, {70, 60}});
    add(page, DisplayList::stroke, {.width = 2, .layer = 1}, {{20, 80}, {70, 80}});
    const std::string file = pdfOf(page, folder / "page.pdf", true);
    expectInk(PdfPage(file), {0, 0, 297, 210}, {19, 19, 71, 81});

    QPDF pdf;
    pdf.processFile(file.c_str());
    QPDFObjectHandle properties = pdf.getRoot().getKey("/OCProperties");
    QPDFObjectHandle walls = properties.getKey("/OCGs").getArrayItem(2);
    EXPECT_EQ(walls.getKey("/Name").getUTF8Value(), "Wände");
    properties.getKey("/D").replaceKey("/OFF", QPDFObjectHandle::newArray({walls}));
    const std::string hidden = folder / "hidden.pdf";
    QPDFWriter(pdf, hidden.c_str()).write();
    expectInk(PdfPage(hidden), {0, 0, 297, 210}, {19, 59, 71, 61});
}

TEST(PageSink, layersBelowAnAreaThatCoversThePageAreKept)
{
    const TempFolder folder;
    DisplayList page = a4();
    page.layers = {u"Notes", u"Lawn"};
    addText(page, u"Hall", 20, 20);
    add(page, DisplayList::fill, {.color = 0x00FF00, .layer = 1}, {{-5, -5}, {305, -5}, {305, 215}, {-5, 215}});
    EXPECT_NE(pdfText(pdfOf(page, folder / "page.pdf", true)).find("Hall"), std::string::npos);
}

TEST(PageSink, layersKeepTheDrawingOrder)
{
    const TempFolder folder;
    DisplayList page = a4();
    page.layers = {u"Lawn", u"House"};
    const auto addSquare = [&page](double x, uint32_t color, int layer) {
        add(page, DisplayList::fill, {.color = color, .layer = layer}, {{x, 20}, {x + 50, 20}, {x + 50, 70}, {x, 70}});
    };
    addSquare(20, 0x00FF00, 0);
    addSquare(50, 0x0000FF, 1);
    addSquare(80, 0xFF0000, 0);  // over the house
    addSquare(200, 0x00FF00, 0); // beside it
    const PdfPage rendered(pdfOf(page, folder / "page.pdf", true));
    EXPECT_EQ(rendered.color(40, 50), 0x00FF00u);
    EXPECT_EQ(rendered.color(60, 50), 0xFF0000u);
    EXPECT_EQ(rendered.color(90, 50), 0x0000FFu);
    EXPECT_EQ(rendered.color(220, 50), 0x00FF00u);

    page.items.clear();
    addSquare(20, 0x00FF00, 0);
    add(page, DisplayList::stroke, {.color = 0x0000FF, .width = 0.3, .layer = 1}, {{140, 45}, {190, 45}});
    addSquare(140, 0x00FF00, 0); // over the thin line
    for (const int layer : {0, 1})
        add(page, DisplayList::stroke, {.color = layer * 0xFFU, .width = 0.3, .layer = layer}, {{20, 100}, {70, 100}});
    const PdfPage thin(pdfOf(page, folder / "page.pdf", true));
    EXPECT_EQ(thin.color(165, 45), 0x00FF00u);
    EXPECT_EQ(thin.color(45, 100), 0xFF0000u);
}

TEST(PdfFinisher, writingFailsForUnreadableFiles)
{
    const TempFolder folder;
    DisplayList page = a4();
    for (int i = 0; i < 300; ++i)
        add(page, DisplayList::stroke, {}, {{i * 1.0, 20}, {i * 0.7, 50}});
    const std::string plain = readFile(pdfOf(page, folder / "page.pdf"));
    writeFile(folder / "half.pdf", plain.substr(0, plain.size() / 2));
    std::string torn = plain;
    torn.replace(plain.find("stream") + 50, 50, 50, 'x');
    writeFile(folder / "torn.pdf", torn);
    // Makes PdfFinisher read the contents of the page, so that it notices the damage.
    page.multiply = true;
    for (const char* const name : {"half.pdf", "torn.pdf", "", "missing.pdf"}) { // the empty name stands for the folder
        host::PdfFinisher finisher;
        finisher.beginPage(page);
        QVXCore::SavedFile out;
        out.open(folder / "out.pdf");
        EXPECT_FALSE(finisher.write(folder / name, out)) << name;
    }
}

// This is how some versions of cairo draw an emoji that is repeated.
TEST(PdfFinisher, imagesMayBeRepeated)
{
    const TempFolder folder;
    const std::string file = folder / "page.pdf";
    const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 72, 72));
    const host::CairoPtr<cairo_surface_t> pdf(cairo_pdf_surface_create(file.c_str(), 288, 72));
    const host::CairoPtr<cairo_t> cairo(cairo_create(pdf.get()));
    for (const double x : {72, 216}) {
        cairo_set_source_surface(cairo.get(), image.get(), x, 0);
        cairo_paint(cairo.get());
    }
    cairo_surface_finish(pdf.get());
    host::PdfFinisher finisher;
    finisher.beginPage(a4());
    QVXCore::SavedFile out;
    out.open(file);
    ASSERT_TRUE(finisher.write(file, out) && out.close());
    expectInk(PdfPage(file), {0, 0, 297, 210}, {25.4, 0, 101.6, 25.4});
}

TEST(PageSink, multipliedColorsDarkenWhatTheyCover)
{
    const TempFolder folder;
    DisplayList page = a4();
    page.layers = {u"Red", u"Green"};
    page.multiply = true;
    page.clips = {{0, 100, 85, 210}};
    for (const int clip : {-1, 0}) {
        const double y = clip < 0 ? 20 : 120;
        add(page, DisplayList::fill, {.color = 0x0000FF, .clip = clip}, {{20, y}, {70, y}, {70, y + 50}, {20, y + 50}});
        add(page, DisplayList::stroke, {.color = 0x00FF00, .width = 5, .clip = clip, .layer = 1},
            {{10, y + 30}, {90, y + 30}});
    }
    for (const bool layers : {false, true}) {
        const PdfPage rendered(pdfOf(page, folder / "page.pdf", layers));
        for (const double y : {50, 150}) {
            EXPECT_EQ(rendered.color(50, y), 0u);
            EXPECT_EQ(rendered.color(80, y), 0x00FF00u);
        }
    }
}

TEST(PageSink, postScriptContainsImagesOnlyOfTransparentAreas)
{
    const TempFolder folder;
    const std::string file = folder / "page.ps";
    DisplayList page = a4();
    add(page, DisplayList::stroke, {.width = 2}, {{10, 100}, {90, 100}});
    add(page, DisplayList::fill, {.opacity = 0.5}, {{30, 80}, {60, 80}, {60, 120}, {30, 120}});
    add(page, DisplayList::stroke, {.opacity = 0.5}, {{10, 10}, {290, 200}}); // its image would cover the whole page
    addText(page, u"Hall", 100, 20, {.opacity = 0.5});
    const auto sink = host::newPostScriptSink(file);
    ASSERT_TRUE(sink && sink->addPage(page) && sink->finish());
    const std::string text = readFile(file);
    double width = 0, height = 0; // in pixels, at 300 dpi
    const size_t matrix = text.find("/ImageMatrix [");
    ASSERT_NE(matrix, std::string::npos);
    std::sscanf(text.c_str() + matrix, "/ImageMatrix [ %lf 0 0 -%lf", &width, &height);
    EXPECT_NEAR(width / 300 * 25.4, 30, 1);
    EXPECT_NEAR(height / 300 * 25.4, 40, 1);
}

TEST(PageSink, imagesAreScaledDownToTheLimit)
{
    const TempFolder folder;
    const std::string path = folder / "logo.png";
    {
        const host::CairoPtr<cairo_surface_t> logo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 400, 200));
        const host::CairoPtr<cairo_t> cairo(cairo_create(logo.get()));
        cairo_set_source_rgb(cairo.get(), 1, 0, 0);
        cairo_rectangle(cairo.get(), 0, 0, 200, 100);
        cairo_fill(cairo.get());
        cairo_surface_write_to_png(logo.get(), path.c_str());
    }
    writeFile(folder / "broken.png", readFile(path).substr(0, 60));
    DisplayList page = a4();
    addImage(page, folder / "missing.png", 20);
    addImage(page, folder / "broken.png", 20);
    addImage(page, path, 50);
    addImage(page, folder / "broken.png", 20);
    page.rasterLimit = 127;
    std::string messages;
    host::terminal().record = &messages;
    const std::string file = pdfOf(page, folder / "page.pdf");
    host::terminal().record = nullptr;
    EXPECT_EQ(std::ranges::count(messages, '\n'), 2) << messages; // one message for each unreadable file
    const PdfPage rendered(file);
    expectInk(rendered, {0, 0, 297, 210}, {50, 20, 70, 30}, pixelTolerance);
    EXPECT_EQ(rendered.color(52, 28), 0xFF0000u);
    EXPECT_EQ(rendered.color(52, 22), 0u);
    EXPECT_NE(outputOf("pdfimages -list '" + file + "'").find(" 100    50 "), std::string::npos);
}

TEST(PageSink, repeatedImagesAreStoredOnce)
{
    const TempFolder folder;
    const std::string path = folder / "dot.png";
    const host::CairoPtr<cairo_surface_t> dot(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 10, 10));
    cairo_surface_write_to_png(dot.get(), path.c_str());
    DisplayList page = a4();
    for (const double x : {20, 50, 80})
        addImage(page, path, x);
    page.items[1].pen.opacity = 0.5;
    for (const bool layers : {false, true}) {
        const std::string file = pdfOf(page, folder / "page.pdf", layers);
        const PdfPage rendered(file);
        expectInk(rendered, {0, 0, 297, 210}, {20, 20, 100, 30}, pixelTolerance);
        EXPECT_NEAR(rendered.color(60, 25), 0x808080, 0x010101);
        EXPECT_EQ(rendered.color(90, 25), 0u);

        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processFile(file.c_str());
        const auto images = std::ranges::count_if(pdf.getAllObjects(), [](QPDFObjectHandle object) {
            return object.isStream() && object.getDict().getKey("/Subtype").unparse() == "/Image";
        });
        EXPECT_EQ(images, 1);
        const auto warnings = pdf.getWarnings();
        EXPECT_TRUE(warnings.empty()) << warnings.front().what();
    }
}

TEST(PageSink, jpegFilesAreEmbeddedUnchanged)
{
    const TempFolder folder;
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = 40;
    jpeg.image_height = 20;
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_RGB;
    jpeg_set_defaults(&jpeg);
    // Viewers must ignore the resolution in the file.
    jpeg.density_unit = 1;
    jpeg.X_density = jpeg.Y_density = 300;
    jpeg_start_compress(&jpeg, TRUE);
    for (std::vector<unsigned char> row(120, 255); jpeg.next_scanline < jpeg.image_height;) {
        for (size_t red = 0; red < row.size(); red += 3)
            row[red] = 0;
        unsigned char* const start = row.data();
        jpeg_write_scanlines(&jpeg, const_cast<unsigned char**>(&start), 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    const std::string photo(reinterpret_cast<char*>(bytes), size);
    std::free(bytes);

    writeFile(folder / "photo.jpg", photo.substr(0, photo.size() - 2)); // some cameras leave out the end marker
    writeFile(folder / "broken.jpg", photo.substr(0, 100));
    DisplayList page = a4();
    addImage(page, folder / "broken.jpg", 20);
    addImage(page, folder / "photo.jpg", 50);
    const std::string file = pdfOf(page, folder / "page.pdf");
    EXPECT_NE(readFile(file).find(photo), std::string::npos);
    for (const std::string& output : writeAllFormats(page, folder)) {
        const PdfPage rendered(output);
        expectInk(rendered, {0, 0, 297, 210}, {50, 20, 70, 30}, pixelTolerance);
        EXPECT_NEAR(rendered.color(60, 25), 0x00FFFF, 0x010101);
    }

    page.rasterLimit = 25;
    EXPECT_EQ(PdfPage(pdfOf(page, file)).color(60, 25) >> 8, 0x00FFu);
}

TEST(PageSink, largePhotosKeepTheirResolution)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> photo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 3'000, 1'500));
    const std::string bytes = host::jpegFile(photo.get());
    for (const char* const stray : {"", "\xFF"}) { // some cameras write more bytes than necessary
        writeFile(folder / "photo.jpg", bytes.substr(0, 2) + stray + bytes.substr(2));
        DisplayList page = a4();
        addImage(page, folder / "photo.jpg", 50);
        host::forgetImages();
        for (const std::string& output : writeAllFormats(page, folder))
            expectInk(PdfPage(output), {0, 0, 297, 210}, {50, 20, 70, 30}, pixelTolerance);
        EXPECT_NE(outputOf("pdfimages -list '" + (folder / "page.pdf") + "'").find(" 3000  1500 "), std::string::npos);
    }
}

TEST(PageSink, jpegFilesInSeveralSizesAreStoredOnce)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> grass(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 64, 64));
    unsigned char* const pixels = cairo_image_surface_get_data(grass.get());
    for (unsigned i = 0; i < 64 * 64 * 4; ++i)
        pixels[i] = static_cast<unsigned char>(i * i * 31 >> 7);
    cairo_surface_mark_dirty(grass.get());
    const std::string photo = host::jpegFile(grass.get(), 20);
    writeFile(folder / "grass.jpg", photo);
    DisplayList page = a4();
    for (const double x : {50, 100})
        addImage(page, folder / "grass.jpg", x);
    page.images[0].matrix = {40, 0, 0, 40, 50, 20};
    page.images[1].matrix = {25, 0, 0, 25, 100, 20};
    // The second image exceeds this limit. It is not scaled down, because that would only make its file larger.
    page.rasterLimit = 60;
    const std::string pdf = readFile(pdfOf(page, folder / "page.pdf"));
    EXPECT_NE(pdf.find(photo), pdf.npos);
    EXPECT_EQ(pdf.find(photo), pdf.rfind(photo));
}

TEST(PageSink, photosAreRotatedByTheirExifOrientation)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> photo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 64, 64));
    const host::CairoPtr<cairo_t> cairo(cairo_create(photo.get()));
    // Red and green at the top, blue and black at the bottom.
    for (int quarter = 0; quarter < 3; ++quarter) {
        cairo_set_source_rgb(cairo.get(), quarter == 0, quarter == 1, quarter == 2);
        cairo_rectangle(cairo.get(), quarter % 2 * 32, quarter / 2 * 32, 32, 32);
        cairo_fill(cairo.get());
    }
    const std::string file = host::jpegFile(photo.get(), 95);
    DisplayList page = a4();
    for (int orientation = 1; orientation <= 8; ++orientation) {
        writeFile(folder / (std::to_string(orientation) + ".jpg"), withOrientation(orientation, file));
        addImage(page, folder / (std::to_string(orientation) + ".jpg"), 30 * orientation);
    }
    const struct {
        uint32_t upperLeft, upperRight;
    } expected[] = {{0xFF0000, 0x00FF00}, {0x00FF00, 0xFF0000}, {0, 0x0000FF}, {0x0000FF, 0}, {0xFF0000, 0x0000FF},
        {0x0000FF, 0xFF0000}, {0, 0x00FF00}, {0x00FF00, 0}};
    for (const std::string& output : writeAllFormats(page, folder)) {
        const PdfPage rendered(output);
        for (int i = 0; i < 8; ++i) {
            EXPECT_EQ(rendered.color(35 + 30 * i, 27.5) & 0x808080, expected[i].upperLeft & 0x808080)
                << output << ", orientation " << i + 1;
            EXPECT_EQ(rendered.color(45 + 30 * i, 27.5) & 0x808080, expected[i].upperRight & 0x808080)
                << output << ", orientation " << i + 1;
        }
    }
    // Textures are rotated in the same way.
    for (int i = 0; i < 8; ++i) {
        const host::Picture texture = host::readPicture(folder / (std::to_string(i + 1) + ".jpg"));
        cairo_surface_flush(texture.surface.get());
        const auto* const row =
            reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(texture.surface.get())) + 16 * 64;
        EXPECT_EQ(row[16] & 0x808080, expected[i].upperLeft & 0x808080) << "orientation " << i + 1;
        EXPECT_EQ(row[48] & 0x808080, expected[i].upperRight & 0x808080) << "orientation " << i + 1;
    }
}

// A scan of 800 x 400 pixels with vertical lines that are one pixel wide.
static std::string scanWithThinLines(uint32_t paper)
{
    const host::CairoPtr<cairo_surface_t> scan(cairo_image_surface_create(CAIRO_FORMAT_A1, 800, 400));
    const host::CairoPtr<cairo_t> cairo(cairo_create(scan.get()));
    for (int x = 10; x < 800; x += 57)
        cairo_rectangle(cairo.get(), x, 0, 1, 400);
    cairo_fill(cairo.get());
    return host::twoColorPng(scan.get(), paper, 0xFF000000);
}

TEST(PageSink, twoColorScansKeepTheirThinLinesWhenScaledDown)
{
    const TempFolder folder;
    writeFile(folder / "scan.png", scanWithThinLines(0xFFFFFFFF));
    DisplayList page = a4();
    addImage(page, folder / "scan.png", 50);
    const struct {
        int limit; // 254: a quarter of the scan's resolution, at a height of 10 mm
        double height;
        const char* image;
        int bitsPerPixel; // in packages
    } cases[] = {{254, 10, " 200   100  -       1   1 ", 1}, {127, 10, " 100    50  gray    1   8 ", 8},
        {254, 5, " 200    50  gray    1   8 ", 8}};
    for (const auto& [limit, height, image, bitsPerPixel] : cases) {
        page.monochromeLimit = limit;
        page.images[0].matrix.yy = height;
        const std::string file = pdfOf(page, folder / "page.pdf");
        EXPECT_NE(outputOf("pdfimages -list '" + file + "'").find(image), std::string::npos) << limit;
        const PdfPage rendered(file);
        const double pixel = 25.4 / limit;
        for (int x = 10; x < 800; x += 57) {
            const double left = 50 + int(x / 40.0 / pixel) * pixel;
            expectInk(rendered, {50 + (x - 20) / 40.0, 20, 50 + (x + 20) / 40.0, 30},
                {left, 20, left + pixel, 20 + height}, 1.5 * pixel);
        }
        const host::PageMarkup markup = host::createPageMarkup(page, false);
        EXPECT_EQ(host::readHeader(markup.parts.at(0).bytes).bitsPerPixel, bitsPerPixel);
    }
}

TEST(PageSink, postScriptHasABoxThatContainsAllPages)
{
    const TempFolder folder;
    const std::string file = folder / "pages.ps";
    const auto sink = host::newPostScriptSink(file);
    DisplayList page = a4();
    ASSERT_TRUE(sink->addPage(page));
    std::swap(page.width, page.height);
    ASSERT_TRUE(sink->addPage(page) && sink->finish());
    EXPECT_NE(readFile(file).find("\n%%BoundingBox: 0 0 842 842\n"), std::string::npos);
}

TEST(PageSink, postScriptKeepsTextsBelowTransparentScans)
{
    const TempFolder folder;
    writeFile(folder / "scan.png", scanWithThinLines(0));
    DisplayList page = a4();
    addText(page, u"Hall", 50, 20);
    addImage(page, folder / "scan.png", 50);
    page.monochromeLimit = 127; // an eighth of the scan's resolution
    const std::string file = folder / "page.ps";
    const auto sink = host::newPostScriptSink(file);
    ASSERT_TRUE(sink && sink->addPage(page) && sink->finish());
    const std::string text = readFile(file);
    EXPECT_NE(text.find("\ncairo_imagemask\n"), std::string::npos);
    EXPECT_EQ(text.find("\ncairo_image\n"), std::string::npos); // would contain the text
}

TEST(PageSink, twoColorImagesKeepTheirColors)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(CAIRO_FORMAT_A1, 40, 20));
    const host::CairoPtr<cairo_t> cairo(cairo_create(image.get()));
    cairo_rectangle(cairo.get(), 0, 0, 20, 20);
    cairo_fill(cairo.get());
    constexpr uint32_t background = 0x00FF00;
    const struct {
        uint32_t paper, ink; // 0: transparent
        float opacity;
        uint32_t left, right; // as they are shown
    } cases[] = {
        {0xFFFFFF00, 0xFF0000FF, 1, 0x0000FF, 0xFFFF00},
        {0xFF000000, 0xFFFF00FF, 1, 0xFF00FF, 0x000000}, // the paper is darker
        {0, 0xFFFFFFFF, 1, 0xFFFFFF, background},
        {0xFF000000, 0, 1, background, 0x000000},
        {0xFFFFFFFF, 0xFF000000, 0.5, 0x008000, 0x80FF80},
        {0, 0xFF000000, 0.5, 0x008000, background},
    };
    DisplayList page = a4();
    add(page, DisplayList::fill, {.color = background}, {{0, 0}, {297, 0}, {297, 210}, {0, 210}});
    for (const auto& [paper, ink, opacity, left, right] : cases) {
        const std::string path = folder / (std::to_string(page.images.size()) + ".png");
        writeFile(path, host::twoColorPng(image.get(), paper, ink));
        addImage(page, path, 30.0 * double(page.images.size()));
        page.items.back().pen.opacity = opacity;
    }
    for (const int limit : {0, 10}) { // at 10 dpi, the images get shades
        page.monochromeLimit = limit;
        std::vector<std::string> outputs = writeAllFormats(page, folder);
        outputs.push_back(pdfOf(page, folder / "layers.pdf", true)); // fails if cairo lists an image several times
        for (const std::string& output : outputs) {
            const PdfPage rendered(output);
            double x = 0;
            for (const auto& [paper, ink, opacity, left, right] : cases) {
                EXPECT_NEAR(rendered.color(x + 5, 25), left, 0x010101) << output << ", " << limit << ", " << x;
                EXPECT_NEAR(rendered.color(x + 15, 25), right, 0x010101) << output << ", " << limit << ", " << x;
                x += 30;
            }
        }
    }
}

TEST(PageSink, rotatedScansCoverOnlyTheirArea)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> scan(cairo_image_surface_create(CAIRO_FORMAT_A1, 2000, 1000));
    writeFile(folder / "scan.png", host::twoColorPng(scan.get(), 0xFFFFFFFF, 0xFF000000));
    DisplayList page = a4();
    add(page, DisplayList::fill, {.color = 0x00FF00}, {{0, 0}, {297, 0}, {297, 210}, {0, 210}});
    addImage(page, folder / "scan.png", 0);
    page.images[0].matrix = {192, 56, -28, 96, 50, 20}; // 200 x 100 mm
    const PdfPage rendered(pdfOf(page, folder / "page.pdf"), 1, true);
    const auto color = [&](double right, double up) { // in millimetres along the edges of the scan
        return rendered.color(50 + 0.96 * right - 0.28 * up, 20 + 0.28 * right + 0.96 * up);
    };
    for (const double part : {0.1, 0.9})
        for (const auto& [inside, outside] : {std::pair(0.4, -0.4), {99.6, 100.4}}) {
            EXPECT_NEAR(color(200 * part, inside), 0xFFFFFF, 0x010101) << part << ", " << inside;
            EXPECT_EQ(color(200 * part, outside), 0x00FF00) << part << ", " << outside;
            EXPECT_NEAR(color(2 * inside, 100 * part), 0xFFFFFF, 0x010101) << part << ", " << inside;
            EXPECT_EQ(color(2 * outside, 100 * part), 0x00FF00) << part << ", " << outside;
        }
}

TEST(PageSink, largeScansKeepTheirResolution)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> scan(cairo_image_surface_create(CAIRO_FORMAT_A1, 18'000, 9'000));
    writeFile(folder / "scan.png", host::twoColorPng(scan.get(), 0xFFFFFFFF, 0xFF000000));
    DisplayList page = a4();
    addImage(page, folder / "scan.png", 50);
    const std::string file = pdfOf(page, folder / "page.pdf");
    EXPECT_NE(outputOf("pdfimages -list '" + file + "'").find(" 18000  9000 "), std::string::npos);
}

TEST(PageSink, largestImagesAreScaledDownWithAWarning)
{
    const TempFolder folder;
    png_image strip{};
    strip.version = PNG_IMAGE_VERSION;
    strip.width = 40'000;
    strip.height = 10;
    const std::vector<unsigned char> pixels(size_t(strip.width) * strip.height);
    ASSERT_TRUE(png_image_write_to_file(&strip, (folder / "strip.png").c_str(), 0, pixels.data(), 0, nullptr));
    DisplayList page = a4();
    addImage(page, folder / "strip.png", 50);
    std::string messages;
    host::beginWarnings(true);
    host::terminal().record = &messages;
    const std::string file = pdfOf(page, folder / "page.pdf");
    host::terminal().record = nullptr;
    EXPECT_NE(messages.find("its resolution was reduced: " + (folder / "strip.png\n")), std::string::npos) << messages;
    expectInk(PdfPage(file), {0, 0, 297, 210}, {50, 20, 70, 30}, pixelTolerance);
}

TEST(PageSink, largeImagesAreCroppedToThePage)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> map(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 400, 400));
    const host::CairoPtr<cairo_t> cairo(cairo_create(map.get()));
    cairo_set_source_rgb(cairo.get(), 1, 0, 0);
    cairo_rectangle(cairo.get(), 100, 0, 100, 300);
    cairo_fill(cairo.get());
    writeFile(folder / "map.png", host::pngFile(map.get()));
    DisplayList page = a4();
    page.clips = {{50, 50, 250, 150}};
    page.items.push_back({{.clip = 0}, 0, DisplayList::image, 0});
    page.images.push_back({QVXCore::toUtf16(folder / "map.png"), {0, 4'000, -4'000, 0, 1'100, -1'900}}); // rotated
    for (const std::string& output : writeAllFormats(page, folder)) {
        const PdfPage rendered(output);
        expectInk(rendered, {0, 0, 297, 210}, {50, 50, 250, 150}, pixelTolerance);
        EXPECT_EQ(rendered.color(80, 80), 0xFF0000u) << output;
        EXPECT_EQ(rendered.color(120, 80), 0u) << output;
        EXPECT_EQ(rendered.color(80, 120), 0u) << output;
    }
}

TEST(PageSink, pagesKeepTheirSizesAndTexts)
{
    const TempFolder folder;
    for (const bool layers : {false, true}) {
        const std::string file = folder / "pages.pdf";
        const auto sink = host::newPdfSink(file);
        for (int i = 0; i < 3; ++i) {
            DisplayList page = a4();
            page.includesLayers = layers;
            page.width += i * 100;
            page.name = u"Sheet " + ZqString(1, char16_t(u'A' + i));
            addText(page, page.name, 20, 20);
            add(page, DisplayList::fill, {}, {{200, 0}, {page.width, 0}, {page.width, 110}, {200, 110}});
            ASSERT_TRUE(sink->addPage(page));
        }
        EXPECT_FALSE(std::filesystem::exists(file));
        ASSERT_TRUE(sink->finish());
        const auto sizes = pageSizes(file);
        ASSERT_EQ(sizes.size(), 3u);
        EXPECT_NEAR(sizes[2].first, 497, 0.01);
        EXPECT_NEAR(sizes[2].second, 210, 0.01);
        EXPECT_EQ(PdfPage(file).color(296.9, 0.1), 0u); // to the very edge
        EXPECT_EQ(PdfPage(file, 3).color(496.9, 0.1), 0u);
        EXPECT_EQ(pdfText(file), "Sheet A\n\fSheet B\n\fSheet C\n\f");
        std::filesystem::remove(file);
    }
}

TEST(PageSink, laterPagesCanHaveLayers)
{
    const TempFolder folder;
    const std::string file = folder / "pages.pdf";
    const auto sink = host::newPdfSink(file);
    DisplayList page = a4();
    add(page, DisplayList::stroke, {.width = 2}, {{20, 20}, {70, 20}});
    for (const bool layers : {false, true}) {
        page.includesLayers = layers;
        ASSERT_TRUE(sink->addPage(page));
    }
    ASSERT_TRUE(sink->finish());
    expectInk(PdfPage(file, 2), {0, 0, 297, 210}, {19, 19, 71, 21});
}

// Printing systems turn transparent pages into images. That is only good for pages with very large or slanted images.
TEST(PageSink, onlyTransparentPagesAndThoseWithLargeImagesAreDeclaredTransparent)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> photo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 10, 10));
    cairo_surface_write_to_png(photo.get(), (folder / "photo.png").c_str());
    struct Case {
        float opacity;
        host::PlaneMatrix photo;
        bool isDeclared;
    };
    for (const auto& [opacity, matrix, isDeclared] : {
             Case{1, {297, 0, 0, 210}, false},
             Case{0.5, {297, 0, 0, 210}, true},
             Case{1, {500, 0, 0, 400}, true},
             Case{1, {2000, 0, 0, 2000}, false}, // cropped to the page
             Case{1, {0, 200, -200, 0, 200}, false},
             Case{1, {200, 20, -20, 200}, true},
             Case{1, {20, 2, -2, 20}, false},
         }) {
        DisplayList page = a4();
        addText(page, u"Hall", 20, 20);
        add(page, DisplayList::fill, {.opacity = opacity}, {{20, 20}, {70, 20}, {70, 50}});
        for (const double x : {0, 100}) // repeated, because cairo stores that differently
            addImage(page, folder / "photo.png", x);
        page.images[0].matrix = matrix;
        QPDF pdf;
        pdf.processFile(pdfOf(page, folder / "page.pdf").c_str());
        QPDFObjectHandle first = pdf.getAllPages().at(0);
        EXPECT_EQ(first.hasKey("/Group"), isDeclared) << opacity << ' ' << matrix.xx;
    }
}

TEST(PageSink, otherProgramsCanReusePages)
{
    const TempFolder folder;
    QPDF pdf;
    pdf.processFile(pdfOf(a4(), folder / "page.pdf").c_str());
    QPDFObjectHandle page = pdf.getAllPages().at(0);
    for (auto& [name, state] : page.getKey("/Resources").getKey("/ExtGState").getDictAsMap())
        EXPECT_TRUE(state.isIndirect()) << "LibreOffice would ignore " << name;
    page.addPageContents(pdf.newStream("0 0 72 72 re f"), false);
    // Shows an inch around the page, too. Other programs would import a larger page if anything were drawn there.
    page.replaceKey("/MediaBox", QPDFObjectHandle::newArray(QPDFObjectHandle::Rectangle(-72, -72, 914, 667)));
    QPDFWriter(pdf, (folder / "stamped.pdf").c_str()).write();
    expectInk(PdfPage(folder / "stamped.pdf"), {0, 0, 347, 260}, {25.4, 25.4, 50.8, 50.8});
}

TEST(PageSink, truncatedPhotosAreShownWithAWarning)
{
    const TempFolder folder;
    const host::CairoPtr<cairo_surface_t> photo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 400, 200));
    const std::string bytes = host::jpegFile(photo.get());
    writeFile(folder / "photo.jpg", bytes.substr(0, bytes.size() - 300));
    DisplayList page = a4();
    addImage(page, folder / "photo.jpg", 50);
    std::string messages;
    for (const int limit : {0, 254}) { // as it is, and scaled down
        page.rasterLimit = limit;
        host::forgetImages();
        host::beginWarnings(true);
        messages.clear();
        host::terminal().record = &messages;
        const auto files = writeAllFormats(page, folder);
        host::terminal().record = nullptr;
        EXPECT_EQ(
            messages, "An image file ends too early, so a part of the image is missing: " + (folder / "photo.jpg\n"));
        for (const std::string& file : files) {
            const PdfPage rendered(file);
            EXPECT_EQ(rendered.color(60, 29), 0u) << file;
            EXPECT_NEAR(rendered.color(60, 21), 0x808080, 0x020202) << file;
        }
    }
}

TEST(PageSink, keepsTheOldFileWhenTheDiskIsFull)
{
    const TempFolder folder;
    DisplayList page = a4();
    for (int i = 0; i < 50'000; ++i)
        add(page, DisplayList::stroke, {}, {{i % 297 * 1.0, i % 210 * 1.0}, {i % 293 * 1.0, i % 199 * 1.0}});
    const std::string file = folder / "page.pdf";
    for (const bool layers : {false, true}) {
        writeFile(file, "old");
        page.includesLayers = layers;
        const auto sink = host::newPdfSink(file);
        ASSERT_TRUE(sink);
        const WriteLimit limit(50'000);
        EXPECT_FALSE(sink->addPage(page) && sink->finish());
        EXPECT_EQ(readFile(file), "old");
    }
    EXPECT_EQ(folder.files(), 1u);
    EXPECT_EQ(host::newPdfSink(folder / "missing/page.pdf"), nullptr);
}
