#pragma once

#include "engine/start/request/objection.h"

// The names in a request become paths: none may lead out of its folder.
namespace engine::start {

Checked checkProcedureName(const QString &name);
// Also the name of a waveform that is called like a procedure.
Checked checkCalledName(const QString &name);
Checked checkRegimeName(const QString &name);
// No name: the position keeps the one it has. A test that goes on has its own copy.
Checked checkCANProfile(const QString &name, int position, bool goesOn);
// One that is not over, on another channel than `except`.
std::optional<int> findTestOnCANPosition(int position, int except = -1);
// Another profile would take away the signals by which a test on the same position ends.
Checked checkCANPositionIsFree(int position, const QString &profile);

Checked checkTestName(const QString &name);
Checked checkNameIsUnique(const QString &name);

bool asksForRandomName(const QString &name);

// An archive of 100,000 files takes longer to read than the boards can wait.
QStringList findFilesPolling(const QString &folder, const QString &mask);

// Before its data file exists. The copy of its procedure follows the name.
void renamePreparedTest(int channel, const QString &dataFileName);

} // namespace engine::start
