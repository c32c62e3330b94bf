/*
 * Lets the user assign digital pins to test channels and their bits, with a tab each for outputs
 * and inputs. A `PinPage` edits its own `PinTable`, and nothing leaves that copy until its save
 * button calls `PinTable::save`. A second copy holds the state last saved, and the comparison of
 * the two decides whether the dialog asks before closing. Input pages also redraw on a timer to
 * colour the pins that are on.
 */
#include "engine/dialogs/digitalio/digitalioform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/dialogs/digitalio/pintable.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

#include <QTabWidget>
#include <QTimer>
#include <QVBoxLayout>

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr std::chrono::milliseconds inputsPeriod{500};
constexpr int rowsInView = 16;
constexpr char none[] = "None";

constinit WindowUnit slot;

// Channels and bits are shown from a first number, and may be "None".
struct Numbering {
    QString text(std::optional<int> index) const { return index ? QString::number(first + *index) : none; }

    std::optional<int> index(const QString &text) const
    {
        // The reverse of `text`: with a first number of 1, index 0 is shown as "1" and "1" comes
        // back as 0. "None" stands for no index at all.
        return text == none ? std::nullopt : std::optional(int(text.toLongLong() - first));
    }

    QStringList choices(const std::vector<int> &indexes) const
    {
        // "None" leads every list, so an assignment can always be taken back.
        QStringList texts{none};
        for (const int each : indexes)
            texts << text(each);
        return texts;
    }

    qint64 first;
};

class PinPage : public QWidget
{
public:
    explicit PinPage(PinDirection direction);

    QString unsaved() const // its name
    {
        // An empty name means that nothing would be lost. Changing a cell back to its saved value
        // makes the page count as saved again.
        return m_pins == m_saved ? QString() : m_isInput ? "Digital inputs" : "Digital outputs";
    }

private:
    std::vector<Column> placeColumns() const;
    Column channelColumn();
    Column bitColumn();
    Column debugColumn();
    void save();
    Cell lit(int pin, const QString &text) const;

    bool m_isInput;
    // The order matters: `m_saved` is initialized as a copy of `m_pins`, and members are built in
    // the order of their declaration.
    PinTable m_pins, m_saved;
    // Channels start at the number the rest of the program shows for index 0, bits at 1.
    Numbering m_channels{base::shownNumber(0)}, m_bits{1};
    TableModel *m_model;
    QTimer Timer;
};

PinPage::PinPage(PinDirection direction)
    : m_isInput(direction == PinDirection::Input), m_pins(direction), m_saved(m_pins)
{
    std::vector<Column> columns = placeColumns();
    columns.push_back(channelColumn());
    columns.push_back(bitColumn());
    // Pins can be switched by hand only under maintenance, which `PinTable` reports for outputs
    // alone.
    if (m_pins.isUnderMaintenance())
        columns.push_back(debugColumn());
    m_model = new TableModel(std::move(columns));
    m_model->refresh(m_pins.count());
    QTableView *grid = tableView(m_isInput ? "InGrid" : "OutGrid", m_model);
    // The view is sized for 16 rows, however many pins the table has.
    showAllColumns(*grid, rowsInView);
    editOnClick(*grid);

    const auto save = [this] { this->save(); };
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(grid);
    layout->addWidget(row({stretch, m_isInput ? button("SaveInBtn", "Save IN", save)
                                              : button("SaveOutBtn", "Save OUT", save)}));

    Timer.callOnTimeout(this, [this, grid] {
        // The redraw waits while a cell is being edited, so that it can't disturb the open editor.
        if (isVisible() && !isBeingEdited(*grid))
            m_model->refresh(m_pins.count());
    });
    // Only inputs need the timer: their colours follow the live pins, while an output cell changes
    // only through the user.
    if (m_isInput)
        Timer.start(inputsPeriod);
}

// Somebody frees a bit in that way, but a pin also loses its bit to another one when it gets a new channel.
void PinPage::save()
{
    // After a failure `m_saved` keeps its old content, so the page still counts as unsaved and the
    // edits stay in the table.
    if (!base::orWarn(m_pins.save()))
        return;
    m_saved = m_pins;
    QStringList pins;
    // The save has succeeded by now, and this only informs. Pins are named as in the "Pin" column,
    // counted from 1: indexes 2 and 16 give "Pins 3, 17".
    for (int pin = 0; pin < m_pins.count(); ++pin) {
        if (m_pins[pin].channel && !m_pins[pin].bit)
            pins << QString::number(pin + 1);
    }
    const QString consequence = m_isInput ? "no step sees" : "no step switches";
    if (pins.size() == 1)
        base::inform("Pin " + pins.first() + " has a channel, but no bit: " + consequence + " it.");
    else if (!pins.empty())
        base::inform("Pins " + pins.join(", ") + " have a channel, but no bit: " + consequence + " them.");
}

Cell PinPage::lit(int pin, const QString &text) const
{
    // Asks for the pin's state each time a cell is made, so a refresh of the model is enough to
    // update the colours.
    return m_isInput ? Cell(text, Qt::black, isInputPinOn(pin) ? Qt::green : Qt::white) : Cell(text);
}

std::vector<Column> PinPage::placeColumns() const
{
    // Builds a column from a pointer to one member of `PinPlace`. The place is worked out from the
    // pin number for each cell and isn't stored.
    const auto numbers = [this](const QString &title, int PinPlace::*part) {
        return Column{title,
                      [this, part](int pin) { return lit(pin, QString::number(PinPlace(pin).*part)); }};
    };
    return {{"Pin", [this](int pin) { return lit(pin, QString::number(pin + 1)); }},
            numbers("Aux Brd addr", &PinPlace::auxBoardAddress),
            numbers(m_isInput ? "Dig IN Brd" : "Dig OUT Brd", &PinPlace::digitalBoard),
            {"Port", [this](int pin) { return lit(pin, QChar(PinPlace(pin).port)); }},
            numbers("Bit", &PinPlace::bit)};
}

Column PinPage::channelColumn()
{
    // A pin whose channel isn't available is locked, and such channels aren't offered to other
    // pins.
    return {.title = "Test Chan",
            .cell = [this](int pin) { return lit(pin, m_channels.text(m_pins[pin].channel)); },
            .store =
                [this](int pin, const QString &text) {
                    // This may also clear the pin's bit, if another pin already has that bit on
                    // the new channel.
                    m_pins.setChannel(pin, m_channels.index(text));
                    return true;
                },
            .choices = [this](int) { return m_channels.choices(PinTable::availableChannels()); },
            .isEditable = [this](int pin) { return m_pins.mayChange(pin); }};
}

Column PinPage::bitColumn()
{
    // Needs a channel first, since bits are free or taken only within one. The choices leave out
    // what other pins of that channel hold, but keep the pin's own bit.
    return {.title = "Chan bit",
            .cell = [this](int pin) { return m_bits.text(m_pins[pin].bit); },
            .store =
                [this](int pin, const QString &text) {
                    m_pins.setBit(pin, m_bits.index(text));
                    return true;
                },
            .choices = [this](int pin) { return m_bits.choices(m_pins.freeBits(pin)); },
            .isEditable = [this](int pin) { return m_pins[pin].channel && m_pins.mayChange(pin); }};
}

Column PinPage::debugColumn()
{
    return {.title = "Debug",
            .cell = [this](int pin) { return QString(m_pins[pin].isOn ? "ON" : "OFF"); },
            .store =
                [this](int pin, const QString &text) {
                    // Changes the table only. The output itself is switched when the page is
                    // saved.
                    m_pins.setOn(pin, text == u"ON");
                    return true;
                },
            .choices =
                [](int) {
                    return QStringList{"OFF", "ON"};
                },
            .isEditable = [this](int pin) { return m_pins.mayChange(pin); }};
}

class TSW_DIG_IO_Form : public Dialog
{
public:
    TSW_DIG_IO_Form() : Dialog("TSW_DIG_IO_Form", "Software handled Digital I/O")
    {
        setWindowFlag(Qt::WindowStaysOnTopHint);
        QTabWidget *tabs = add(new QTabWidget, 1);
        tabs->setObjectName("PageControl1");
        // A direction without boards would have a table without pins, so it gets no tab.
        if (base::settings().SW_DIG_OUT_Boards != 0)
            addPage(*tabs, PinDirection::Output, "Output");
        if (base::settings().SW_DIG_IN_Boards != 0)
            addPage(*tabs, PinDirection::Input, "Input");
        setEscapeButton(addButton(
            "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    }

private:
    void addPage(QTabWidget &tabs, PinDirection direction, const QString &title)
    {
        auto *page = new PinPage(direction);
        tabs.addTab(page, title);
        // Each page is asked for itself, so unsaved inputs and outputs are named separately. The
        // tab widget owns the page, and the dialog owns the tabs, so the pointer holds while the
        // dialog lives.
        askBeforeLosing([page] { return page->unsaved(); });
    }
};

} // namespace

Unit &digitalIoUnit()
{
    return slot;
}

extern "C" void SW_DIG_IO_Config()
{
    showWindow<TSW_DIG_IO_Form>(slot, Place::SW_DIG_IO_Config);
}

extern "C" qint16 SW_DIG_IO_Visible()
{
    // The result goes out as a 16-bit truth value, not as a C++ `bool`.
    return records::wordBool(isShown(slot));
}

} // namespace engine::dialogs
