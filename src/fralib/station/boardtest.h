#pragma once

#include "fralib/link/udpform.h"

#include <set>

namespace fralib {

// Walks unit 0 through the board tests that the operator ticked, and through the prompts of its calibration.
class BoardTest
{
public:
    explicit BoardTest(TUDPForm &link) : m_link(link) {}

    void start(int test);
    // Answers a point of the board test mode; returns the lines for the station's log.
    QStringList TestModeEvent(const records::TFRA01_Recv &point);

    std::set<int> ticked;
    int currentTest = 0;

private:
    QStringList goOn(quint32 PromptNo);
    void prompt(quint32 PromptNo);

    TUDPForm &m_link;
};

} // namespace fralib
