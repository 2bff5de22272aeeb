// Tells devices what they plot for. The host knows it as long as it lives.
#pragma once

#include "publish/job/JobPlotter.h"

namespace publish {

class JobReactor : public ZqApSmartPlotReactor {
public:
    explicit JobReactor(const ZqPublishJobPlotter& job) : pages_(job) {}

    void plotBegins(ZqPlPlotObject& plot) override { plot.addReactor(&pages_); }
    void plotEnded(ZqPlPlotObject& plot) override { plot.removeReactor(&pages_); }

private:
    class Pages : public ZqApPlotLayoutReactor {
    public:
        explicit Pages(const ZqPublishJobPlotter& job) : job_(job) {}

        void plotterReady(ZqPlPlotConfig& device) override;

    private:
        const ZqPublishJobPlotter& job_;
    };

    Pages pages_;
};

}
