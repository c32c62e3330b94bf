#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"
#include "records/numbers.h"

#include <QString>

// The state of the tester and its PC that is stored with every section of a data file.
namespace engine::base {

Unit &testInfoUnit();

// A negative channel fills the part that never changes, once at binding; any other the rest, for that
// channel.
void FillTestInfoBlock(int channel);
records::TDebugData &TestInfoBlock();

// The end of a firmware image. Without such an image only TimeDate changes, to 0.
void ReadBinFooter(const QString &path, records::TBinFooter &footer);

// Of the tester program beside the running one, packed like GetEngineVersion; 0 when it is missing.
quint32 GetFrontEndVersion();
records::DateTime GetFrontEndFileDate();

} // namespace engine::base
