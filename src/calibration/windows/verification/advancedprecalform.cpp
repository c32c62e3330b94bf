/*
 * Edits the passing criteria of each controller board in m_edited, a copy of the session's
 * settings, so that the session keeps its values until save(). The fields show one board at a
 * time, and showBoard() overwrites them, so takeOver() has to put them into the copy before
 * another board is shown, copied or saved. The switches write into the copy at once.
 */
#include "calibration/windows/verification/advancedprecalform.h"

#include "calibration/core/reports/versets.h"
#include "calibration/windows/messages.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/stepbox.h"

#include <QGridLayout>
#include <QSignalBlocker>

namespace calibration {

TAdvancedPreCalForm::TAdvancedPreCalForm(Session &session, QWidget *parent)
    : Dialog("TAdvancedPreCalForm", "Advanced Verify Settings", parent),
      m_session(session),
      m_edited(session.advancedVerify),
      m_boardNr(new widgets::StepBox("BoardSpinEdit", 1, std::max(1, session.tester.BrdTypes.count()), 1))
{
    // One set for each number that the box offers, so m_board is a valid index even when the
    // tester has no boards and the box still offers 1.
    m_edited.VerSets.resize(std::size_t(m_boardNr->maximum()));
    QLabel *caption = widgets::label({}, "Controller &board:");
    caption->setBuddy(m_boardNr);
    add(widgets::row({caption, m_boardNr, widgets::stretch,
                      widgets::button("CopyToAllBtn", "Copy to &all boards", [this] { copyToAll(); })}));
    add(widgets::group("Passing criteria (%)", makeCriteria()));
    add(makeSwitches());
    addOkCancel([this] { return save(); });
    // The box has already changed here, while m_board is still the board whose criteria stand in
    // the fields. With a bad entry on board 2, a step to 3 finds m_board at 1 and puts the box
    // back to 2. The signal is blocked meanwhile, or this handler would run again on the same bad
    // entry.
    connect(m_boardNr, &QSpinBox::valueChanged, this, [this](int number) {
        if (takeOver())
            return showBoard(number - 1);
        const QSignalBlocker blocker(m_boardNr);
        m_boardNr->setValue(int(m_board) + 1);
    });
    // Has to follow makeCriteria(), which fills m_fields.
    showBoard(0);
}

QWidget *TAdvancedPreCalForm::makeCriteria()
{
    auto *criteria = new QWidget;
    auto *grid = new QGridLayout(criteria);
    grid->setContentsMargins({});
    grid->addWidget(widgets::label({}, "Current"), 0, 1);
    grid->addWidget(widgets::label({}, "Voltage"), 0, 2);
    for (int row = 1; const auto &[title, name, current, voltage] :
                      {std::tuple("Pre-calibration passing:", "%1PreBrdEdit", &TVerSet::CPre, &TVerSet::VPre),
                       {"Post-calibration passing:", "%1PostBrdEdit", &TVerSet::CPost, &TVerSet::VPost},
                       {"Skip calibration:", "%1SkipBrdEdit", &TVerSet::CSkip, &TVerSet::VSkip}}) {
        grid->addWidget(widgets::label({}, title), row, 0);
        for (int column = 1;
             const auto &[quantity, value] : {std::pair("Curr", current), {"Volt", voltage}}) {
            // The quantity completes the name: "%1PreBrdEdit" becomes "CurrPreBrdEdit" in the
            // first column and "VoltPreBrdEdit" in the second.
            auto *field = new widgets::NumberField(QString(name).arg(quantity), {.min = 0, .max = 100});
            m_fields.emplace_back(field, value);
            grid->addWidget(field, row, column++);
        }
        ++row;
    }
    return criteria;
}

QWidget *TAdvancedPreCalForm::makeSwitches()
{
    auto *switches = new QWidget;
    auto *content = new QVBoxLayout(switches);
    content->setContentsMargins({});
    for (const auto &[name, title, flag] :
         {std::tuple("AllowSkipCalCB", "Allow Skip Cal", &AdvancedVerify::AllowSkipCal),
          {"AllowRetryPointCB", "Allow Immediate Point Retry", &AdvancedVerify::AllowRetryPoint},
          {"TesterCmdFSChkBox", "Add Tester-Cmd %FS Requirement", &AdvancedVerify::TesterCmdFS}}) {
        QCheckBox *box = widgets::checkBox(name, title, m_edited.*flag);
        connect(box, &QCheckBox::toggled, this, [this, flag](bool isOn) { m_edited.*flag = isOn; });
        content->addWidget(box);
    }
    return switches;
}

bool TAdvancedPreCalForm::takeOver()
{
    // Gathered apart from m_edited, so that a field without a valid number leaves the whole set of
    // the board as it was, not half replaced.
    TVerSet set;
    for (const auto &[field, value] : m_fields) {
        const auto typed = field->required("A criterion");
        if (!typed)
            return false;
        set.*value = *typed;
    }
    m_edited.VerSets[m_board] = set;
    return true;
}

void TAdvancedPreCalForm::showBoard(int board)
{
    m_board = std::size_t(board);
    for (const auto &[field, value] : m_fields)
        field->setValue(m_edited.VerSets[m_board].*value);
}

void TAdvancedPreCalForm::copyToAll()
{
    // fill() takes its value by reference. The temporary copy keeps that value apart from the
    // elements being overwritten, of which the source is one.
    if (takeOver())
        std::ranges::fill(m_edited.VerSets, TVerSet(m_edited.VerSets[m_board]));
}

bool TAdvancedPreCalForm::save()
{
    if (!takeOver())
        return false;
    // The sets are saved before the session takes them over. If that fails, the session keeps its
    // former criteria and switches.
    if (const auto saved = saveVerSets(m_session.tester, m_edited.VerSets); !saved) {
        complain(saved.error());
        return false;
    }
    m_session.advancedVerify = m_edited;
    return true;
}

} // namespace calibration
