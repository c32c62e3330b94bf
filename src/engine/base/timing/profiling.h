#pragma once

#include "engine/api/base.h"
#include "engine/base/unit.h"
#include "platform/result.h"

// Where the tester's time goes: work is bracketed by the exports StartProfileMon and EndProfileMon under one
// of 100 fixed slots (profilenames.h). On the UI thread only; a bracket neither allocates nor fails.
namespace engine::base {

Unit &profilingUnit();

class ProfileBracket
{
public:
    explicit ProfileBracket(qint32 slot) : m_slot(slot) { StartProfileMon(slot); }
    ~ProfileBracket() { EndProfileMon(m_slot); }
    Q_DISABLE_COPY_MOVE(ProfileBracket)

private:
    qint32 m_slot;
};

// Begins a new sample; the two before it are kept. An open bracket counts in the sample in which it ends.
void StartProfileSample();

// Whether RequestProfiling was called since the last time this was asked.
bool takeProfilingRequest();

// The three samples of every slot, as a new text file in the system's LogFiles folder.
Result<void> WriteProfileDataFile();

} // namespace engine::base
