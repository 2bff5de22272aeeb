// The default package format: QVX6 or QVXx.
#pragma once

// Sets the default format of new publish lists. 0: QVX6, anything else: QVXx.
void ZqPlSetPublishQvxDefault(int qvxx);

namespace publish {

bool qvxxIsDefault(); // stores QVXx as the default if there is none yet
void setQvxxDefault(bool qvxx);

void cmdQvxFormat();

}
