/*
 * Lists the problems found before a start, one row each with position and problem. Ignoring them
 * accepts the dialog and cancelling rejects it, which is the answer the caller gets.
 */
#include "formation/windows/main/dialogs/startproblemform.h"

#include "widgets/views/table.h"

namespace formation {

TStartProblemForm::TStartProblemForm(std::vector<StartProblem> problems, QWidget *parent)
    : Dialog("StartProblemForm", "Start Problems", parent), m_problems(std::move(problems))
{
    // The cells read m_problems through this whenever they are drawn. The list is const, so the
    // row count given to refresh() stays right.
    auto *model = new widgets::TableModel(
        {{.title = "Position", .cell = [this](int row) { return m_problems[size_t(row)].Position; }},
         {.title = "Problem",
          .cell = [this](int row) { return m_problems[size_t(row)].Problem; },
          .widest = QString(50, u'0')}});
    model->refresh(int(m_problems.size()));
    widgets::showAllColumns(*add(widgets::tableView("ProblemsGrid", model), 1));
    addButton("IgnoreBtn", "&Ignore problems", [this] { accept(); });
    setEscapeButton(addButton(
        "CancelBtn", "&Cancel start", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

} // namespace formation
