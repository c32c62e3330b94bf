/*
 * Provides two tabs for the controller board window. The assignment tab lets the operator try out
 * board addresses and positions on copies of its own. The combine tab changes the shared tables
 * through combineBoard() as soon as a size is clicked, then reads the size back from those tables,
 * so that it shows what is really set.
 */
#include "engine/dialogs/boards/channeltabs.h"

#include "engine/base/events/notices.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/combinations.h"
#include "engine/dialogs/boards/boardgroups.h"
#include "engine/link/wire/frame.h"
#include "engine/prompts/rights.h"
#include "formats/config/defaults.h"
#include "records/channel.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/table.h"

#include <QVBoxLayout>

#include <bit>

namespace engine::dialogs {
namespace {

using namespace widgets;
using base::shared;

QStringList numbersBelow(int count)
{
    QStringList numbers;
    for (int number = 0; number < count; ++number)
        numbers << QString::number(number);
    return numbers;
}

// Wide boards have a fixed number of positions for the system type. On others it is the highest
// active position plus one, and an unknown board number offers position 0 alone.
int positionsOn(int board)
{
    if (link::hasWideBoards())
        return formats::positionsPerBoard(base::settings().SystemType);
    return shared().boards.has(board) ? shared().boards[board].activeChan + 1 : 1;
}

class ChannelAssignmentTab : public QWidget
{
public:
    ChannelAssignmentTab()
    {
        for (const records::TVBExtParam &place : shared().extParams) {
            m_boards.push_back(place.BrdNr);
            m_positions.push_back(place.BrdPos);
        }
        // The choices for a position depend on the board now chosen in the same row, not on the
        // one in the shared table.
        auto *model = new TableModel(
            {{"Channel no.", [](int channel) { return QString::number(base::shownNumber(channel)); }},
             numberColumn("Board address", m_boards, [](int) { return shared().boards.count(); }),
             numberColumn("Position on Board", m_positions,
                          [this](int channel) { return positionsOn(m_boards[std::size_t(channel)]); })});
        model->refresh(base::channelCount());
        QTableView *grid = tableView("ChAssignGrid", model);
        showAllColumns(*grid);
        editOnClick(*grid);
        auto *layout = new QVBoxLayout(this);
        layout->addWidget(grid);
        layout->addWidget(label("NotStoredLabel", "Changes in this table are not stored."));
    }

private:
    // The column keeps a reference to `numbers`, which must outlive the model's use of it and have
    // an entry for each row; hence the vectors are members.
    static Column numberColumn(const QString &title, std::vector<int> &numbers, std::function<int(int)> count)
    {
        return {.title = title,
                .cell = [&numbers](int row) { return QString::number(numbers[std::size_t(row)]); },
                .store =
                    [&numbers](int row, const QString &text) {
                        numbers[std::size_t(row)] = text.toInt();
                        return true;
                    },
                .choices = [count](int row) { return numbersBelow(count(row)); }};
    }

    std::vector<int> m_boards, m_positions;
};

class CombineTab : public QWidget
{
public:
    CombineTab()
    {
        auto *form = new Form;
        form->add("Controller board address", CombineBrdCombo);
        auto *layout = new QVBoxLayout(this);
        layout->addWidget(form);
        layout->addWidget(CombinedRG);
        layout->addStretch();
        connect(CombineBrdCombo, &QComboBox::currentIndexChanged, this, &CombineTab::ShowCombinedState);
        connect(CombinedRG, &RadioGroup::changed, this, &CombineTab::CombinedRGClick);
    }

protected:
    // Filled again at each showing, because channels may have become busy or free since the last
    // one.
    void showEvent(QShowEvent *) override { FillCombineBoards(); }

private:
    int board() const { return CombineBrdCombo->currentText().toInt(); }

    void FillCombineBoards()
    {
        CombineBrdCombo->clear();
        for (const int each : combinableBoards())
            CombineBrdCombo->addItem(QString::number(each));
        // Needed although a new current item also calls it: if the list was empty and stays so,
        // the combo box signals nothing.
        ShowCombinedState();
    }

    void ShowCombinedState()
    {
        const bool hasBoard = CombineBrdCombo->currentIndex() >= 0;
        // Without an item the text is empty and board() would give 0, a real board number, so
        // hasBoard is tested first.
        const std::optional<int> size = hasBoard ? groupSizeOf(board()) : std::nullopt;
        // Keeps a size that is merely shown from being taken for a click, which would combine the
        // board again.
        const QSignalBlocker DontUpdateCombined(CombinedRG);
        // The index is the exponent of the size: 8 gives 3, and CombinedRGClick() turns 3 back
        // into 1 << 3 = 8. With no common size, nothing is selected.
        CombinedRG->setCurrent(size ? std::countr_zero(unsigned(*size)) : -1);
        CombinedRG->setEnabled(hasBoard);
    }

    void CombinedRGClick(int index)
    {
        // The right is asked for first; without it the board is not touched.
        if (prompts::requireRight(records::Right::Combine) && base::orWarn(combineBoard(board(), 1 << index)))
            base::inform(base::combinationReminder);
        // Runs after a refusal or failure too, to put the selection back to the real size. It is
        // queued so that the radio group has finished handling the click.
        QMetaObject::invokeMethod(this, &CombineTab::ShowCombinedState, Qt::QueuedConnection);
    }

    QComboBox *CombineBrdCombo = choice("CombineBrdCombo", {});
    // The labels have to stay in the order of the powers of two, since their index is used as the
    // exponent.
    RadioGroup *CombinedRG =
        new RadioGroup("CombinedRG", "Channels combined", {"Not combined", "2", "4", "8", "16", "32"}, -1);
};

} // namespace

QWidget *makeChannelAssignmentTab()
{
    return new ChannelAssignmentTab;
}

QWidget *makeCombineTab()
{
    return new CombineTab;
}

} // namespace engine::dialogs
