#pragma once

#include <QString>

namespace datamgmt {

// Where the laboratory keeps its logos and the reports their info files: the root folder of the tester's
// installation, with a separator at its end. Empty without one.
QString rootFolder();

} // namespace datamgmt
