// The package format that users get when they ask for none.
#pragma once

// The package format of new lists: anything but 0 is QVXx.
void ZqPlSetPublishQvxDefault(int qvxx);

namespace publish {

bool qvxxIsDefault(); // when nothing was chosen yet, QVXx is chosen now
void setQvxxDefault(bool qvxx);

void cmdQvxFormat();

}
