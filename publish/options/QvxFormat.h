// The package format that users get when they ask for none.
#pragma once

namespace publish {

bool qvxxIsDefault(); // when nothing was chosen yet, QVXx is chosen now
void setQvxxDefault(bool qvxx);

}
