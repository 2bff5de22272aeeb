// Draws entities on a page. Transforms everything that they draw, and clips it to the visible part of the page.
#pragma once

#include "host/api/Metadata.h"
#include "host/api/PlotEngine.h"
#include "host/plot/Looks.h"
#include "host/plot/Strokes.h"

namespace host {

// Maps the drawing to what a viewport shows: the origin is the target of the view, x goes to the right and y up.
ZqGeMatrix3d viewMatrix(const ZqDbViewport& view);

class Painter final : public ZqGiGeometry {
public:
    // The matrix maps the drawing to the page. Only the given area of the page is visible. The deviation is how far a
    // chord may be off its curve on the page.
    Painter(DisplayList& page, const ZqDbDatabase* drawing, const ZqGeMatrix3d& matrix,
        const DisplayList::Rectangle& area, double deviation);

    ZqQXRReactorMgr* metadata = nullptr;  // notified of each entity; may be null
    ZqPlPlotProgress* progress = nullptr; // may be null

    // True when the user has cancelled, or the page is full. All drawing functions return this.
    bool isStopped() const { return isStopped_; }
    bool isFull() const; // there is more to draw than a page can hold

    bool draw(const ZqGiDrawable* drawable) override; // for a viewport, also draws what it shows

    void pushModelTransform(const ZqGeMatrix3d& matrix) override { matrices_.push_back(matrices_.back() * matrix); }
    void popModelTransform() override // ignored if the entity has pushed nothing
    {
        if (matrices_.size() > bottom_) matrices_.pop_back();
    }

    bool circle(const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal) override;
    bool circularArc(const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal, const ZqGeVector3d& start,
        double sweep) override;
    bool polyline(int count, const ZqGePoint3d* points) override;
    bool pline(const ZqDbPolyline& line) override;
    bool polygon(int count, const ZqGePoint3d* points) override;
    bool textStyled(const ZqGePoint3d& position, const ZqGeVector3d& normal, const ZqGeVector3d& direction, ZqText text,
        const ZqGiTextStyle& style) override;
    bool image(const ZqDbImage& image) override;

private:
    class World : public ZqGiWorldDraw {
    public:
        explicit World(Painter& painter) : painter_(painter) {}
        ZqGiGeometry& geometry() override { return painter_; }
        double deviation(const ZqGePoint3d&) const override { return painter_.deviation_ / painter_.scale(); }

    private:
        Painter& painter_;
    };

    void drawWithMetadata(const ZqDbEntity& entity);
    void drawModel(const ZqDbViewport& viewport);
    DisplayList::Rectangle frameOf(const ZqDbViewport& viewport) const; // on the page
    void setVisibleArea(const DisplayList::Rectangle& area);

    double scale() const; // of the current matrix
    // Returns a matrix that maps the unit square to the parallelogram that x and y span at the origin.
    PlaneMatrix placed(const ZqGePoint3d& origin, const ZqGeVector3d& x, const ZqGeVector3d& y) const;
    bool isSeen(const PlaneMatrix& matrix, const DisplayList::Rectangle& area) const; // the area is transformed first
    bool isHidden() const { return look_.layer && look_.layer->isHidden; }

    bool add(DisplayList::Kind kind, int count, const ZqGePoint3d* points);
    bool isWall() const;
    void addWall(DisplayList::Kind kind, int count, const ZqGePoint3d* points);

    DisplayList& page_;
    const double deviation_;
    Strokes strokes_{page_, deviation_};
    World world_{*this};
    Looks looks_;

    ZqArray<ZqGeMatrix3d> matrices_;
    size_t bottom_ = 1; // number of matrices that the current entity must not pop
    int clip_ = -1;

    Look look_;         // of the entity that is being drawn
    ZqGeVector3d rise_; // from the lower to the upper edge of the entity's walls
    int node_ = 0;
    ZqQXREntityInfo::Path path_; // of the block references around it
    bool inModel_ = false;

    size_t characters_ = 0;  // of all texts on the page
    size_t drawnPoints_ = 0; // on the page or outside
    int drawnEntities_ = 0;
    int nesting_ = 0;        // number of drawables that are being drawn inside each other
    bool isTooDeep_ = false; // the rest of an entity that contains itself without end is ignored
    bool isStopped_ = false;
    bool isNotifying_ = false; // of an entity
};

}
