#pragma once

#include "widgets/windows/dialog.h"

namespace formation {

struct StartProblem {
    QString Position, Problem;
};

// What speaks against a start. The operator may ignore it.
class TStartProblemForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TStartProblemForm(std::vector<StartProblem> problems, QWidget *parent);

    bool askWhetherIgnored() { return widgets::runModal(*this); }

private:
    const std::vector<StartProblem> m_problems;
};

} // namespace formation
