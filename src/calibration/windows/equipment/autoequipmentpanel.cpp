/*
 * Lets the user pick the calibration equipment and describe its shunts, working directly on the
 * session's settings. The constructor builds all widgets empty; showSettings then fills them and
 * takes the copy of the shunts by which modules are later found again. A click on a kind goes
 * through choose, which may ask for an address, rests the old equipment and stores the new kind.
 * Both ways end in showChoice, which derives visibility and enabling from the settings alone.
 * Handlers listen to signals for user input where a refill by the program must not write back.
 */
#include "calibration/windows/equipment/autoequipmentpanel.h"

#include "calibration/windows/messages.h"
#include "platform/oneof.h"
#include "widgets/fields/form.h"

#include <QButtonGroup>
#include <QGridLayout>

namespace calibration {
namespace {

using platform::isOneOf;

constexpr int usualRows = 4;
// usualDrops are what the Default button puts in; resetDrops replace a typed drop that is no
// number. They differ in the fourth row, 0.5 against 0.03.
constexpr const char *usualDrops[] = {"1.6", "1.75", "1.2", "0.5"},
                     *resetDrops[] = {"1.6", "1.75", "1.2", "0.03"},
                     *usualValues[] = {"10000", "100", "1.0", "0.05"};

// The returned function finds its field anew in whatever Settings it is handed, so no reference
// into the settings is kept. Row and member are captured by value because the function outlives
// this call.
LiveSettings::Place<QString> placeOf(int row, QString Shunt::*text)
{
    return [=](Settings &all) -> QString & { return all.equipment.shunts[std::size_t(row)].*text; };
}

// A module belongs to the value with which it was scanned, wherever that stands now.
void followModules(const std::array<Shunt, shuntCount> &scanned, std::array<Shunt, shuntCount> &shunts)
{
    // Values are compared as numbers, so 100 and 100.0 meet. A text without a number matches
    // nothing and loses its location, and of equal scanned values the first wins. As the search
    // runs over the scanned copy, a module lost while a value is half typed comes back once the
    // number is complete.
    for (Shunt &shunt : shunts) {
        const auto found = std::ranges::find_if(scanned, [&](const Shunt &each) {
            const auto value = numberIn(each.Value);
            return value && value == numberIn(shunt.Value);
        });
        shunt.location = found == scanned.end() ? QString() : found->location;
    }
}

} // namespace

AutoEquipmentPanel::AutoEquipmentPanel(Session &session) : m_session(session), m_live(session)
{
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(widgets::group("Automatic Equipment", widgets::column({makeChoices(), makeShunts()})));
    content->addWidget(m_external = widgets::group("External Shunts", makeExternal()));
    m_external->setObjectName("ExtShuntGroupBox");
    content->addStretch();
}

QWidget *AutoEquipmentPanel::makeChoices()
{
    m_kinds = new QButtonGroup(this);
    auto *kinds = new QWidget;
    auto *line = new QHBoxLayout(kinds);
    line->setContentsMargins({});
    // The running index becomes the button's id, and choose receives it cast to Equipment while
    // showChoice looks buttons up by int(kind). The order here must therefore stay that of the
    // enum: 0 for None up to 3 for Auto V Source.
    for (int index = 0; const auto &[name, caption] : {std::pair("NoneAuto", "None"),
                                                       {"FullAuto", "AutoCalibrator"},
                                                       {"FullAutoModular", "Modular AutoCalibrator"},
                                                       {"AutoVSource", "Auto V Source"}}) {
        QRadioButton *kind = widgets::radioButton(name, caption);
        m_kinds->addButton(kind, index++);
        line->addWidget(kind);
    }
    line->addStretch();
    // idClicked comes from the user's clicks and not from setChecked, so showChoice can tick a
    // button without starting choose again.
    connect(m_kinds, &QButtonGroup::idClicked, this, [this](int index) { choose(Equipment(index)); });
    m_test = widgets::button("TestBtn", "AutoCalibrator...", [this] { Q_EMIT handWanted(); });
    m_optimized = m_live.flag("VSourceOptCB", "V Source Optimized",
                              [](Settings &all) -> bool & { return all.equipment.optimizedForVSource; });
    m_usesExternal = m_live.flag("UseExtShuntCB", "External Shunt",
                                 [](Settings &all) -> bool & { return all.equipment.usesExtShunt; });
    connect(m_usesExternal, &QCheckBox::toggled, this, &AutoEquipmentPanel::showExternal);
    QCheckBox *noSupply =
        m_live.flag("DischargeSupply", "No Discharge Power Supply",
                    [](Settings &all) -> bool & { return all.equipment.noDischargeSupply; });
    QPushButton *defaults =
        widgets::button("RestoreMeterDefaultButton", "&Default", [this] { restoreDefaults(); });
    return widgets::column(
        {kinds, widgets::row({noSupply, m_optimized, m_usesExternal, widgets::stretch, m_test, defaults})});
}

QWidget *AutoEquipmentPanel::makeShunts()
{
    auto *table = new QWidget;
    auto *grid = new QGridLayout(table);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    m_uncertaintyTitle = widgets::label("ShUncLabel", "k=2 Unc.(ppm)");
    const auto title = [](const char *text) { return widgets::label({}, text); };
    // Headings start at column 1 because column 0 holds the row titles, such as R1.
    for (int column = 1;
         QWidget * head : std::initializer_list<QWidget *>{
             title("Meter reads"), title("Value (ohms)"), title("Max Vdrop"), title("Shunt Voffset"),
             title("Serial no."), title("Cal. due"), m_uncertaintyTitle})
        grid->addWidget(head, 0, column++);
    // Row n of m_rows belongs to shunt n of the settings; the other methods index both with the
    // same number.
    for (int index = 0; index < shuntCount; ++index) {
        m_rows.push_back(makeRow(index));
        for (int column = 0; QWidget * cell : m_rows.back().all())
            grid->addWidget(cell, index + 1, column++);
    }
    return table;
}

AutoEquipmentPanel::Row AutoEquipmentPanel::makeRow(int index)
{
    const QString number = QString::number(index + 1);
    const auto field = [&](const QString &name, QString Shunt::*text) {
        return m_live.text(name, placeOf(index, text));
    };
    // The combo's positions are what readsShunt stores: 0 for Current, 1 for Shunt. The value
    // field is a plain one, not bound through m_live, because a change to it must also move module
    // locations, which the textChanged handler below does.
    Row row{.title = widgets::label("LblRS" + number),
            .reads = m_live.choice(
                "R" + number + "ReadMeterCombo", {"Current", "Shunt"},
                [=](Settings &all) -> int & { return all.equipment.shunts[std::size_t(index)].readsShunt; }),
            .value = widgets::textField("R" + number + "ShuntValEdit"),
            .drop = field("R" + number + "ShuntPwrEdit", &Shunt::ShuntPwr),
            .offset = field((index < usualRows ? "Voffset" : "VOffset") + number + "Edit", &Shunt::VOffset),
            .serial = field("R" + number + "SerialNrEdit", &Shunt::SerialNr),
            .due = field("R" + number + "CalDueEdit", &Shunt::CalDue),
            .uncertainty = field("Sh" + number + "UncEdit", &Shunt::Unc)};
    // activated is sent for the user's choice only, so code that calls setCurrentIndex must call
    // followReads itself.
    connect(row.reads, &QComboBox::activated, this, [=, this] {
        followReads(index);
        // followReads has just enabled the value field exactly when the row reads a shunt, so its
        // state answers the question here.
        const bool readsShunt = m_rows[std::size_t(index)].value->isEnabled();
        if (readsShunt)
            m_rows[std::size_t(index)].value->setFocus();
        if (readsShunt && index + 1 == fullRange && chosen() == Equipment::AutoCalibrator)
            CalibrateShunt();
    });
    // textChanged also fires on setText, so restoreDefaults reaches the settings this way too.
    connect(row.value, &QLineEdit::textChanged, this, [=, this](const QString &text) {
        auto &shunts = m_session.settings.equipment.shunts;
        // Stores the new text and compares the old one in a single step. When showSettings fills
        // in what the settings already hold, nothing differs and the session is not marked as
        // changed.
        if (std::exchange(shunts[std::size_t(index)].Value, text) == text)
            return;
        followModules(m_scanned, shunts);
        m_session.ChangesMade = true;
    });
    connect(row.drop, &QLineEdit::textEdited, this, [=, this, drop = row.drop] {
        // The modulo lets rows beyond the fourth share the four fallbacks: index 5 gives 1, hence
        // 1.75.
        if (!drop->text().isEmpty()) // it may be on its way to another number
            checkDrop(drop, resetDrops[index % usualRows]);
    });
    // Catches the field left empty, which the handler above lets pass during typing.
    connect(row.drop, &QLineEdit::editingFinished, this,
            [=, this, drop = row.drop] { checkDrop(drop, resetDrops[index % usualRows]); });
    // Unlike a wrong drop, a wrong offset becomes 0 without a message.
    connect(row.offset, &QLineEdit::editingFinished, row.offset, [offset = row.offset] {
        if (!numberIn(offset->text()))
            offset->setText("0");
    });
    return row;
}

QWidget *AutoEquipmentPanel::makeExternal()
{
    m_externalChoice =
        widgets::choice("ExtShuntCombo", {"None", "Ext. Shunt 1", "Ext. Shunt 2", "Ext. Shunt 3"});
    connect(m_externalChoice, &QComboBox::currentIndexChanged, this, [this](int number) {
        // Selecting the stored number again, as showSettings does, leaves the session unmarked.
        if (std::exchange(m_session.settings.equipment.extShuntUsed, number) != number)
            m_session.ChangesMade = true;
        showExternal();
    });
    auto *fields = new QWidget;
    auto *grid = new QGridLayout(fields);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    grid->addWidget(m_externalChoice, 1, 0);
    for (int column = 1;
         const auto &[title, name, text] : {std::tuple("Value (ohms)", "E1ShuntValEdit", &Shunt::Value),
                                            {"Voffset", "VoffsetES1Edit", &Shunt::VOffset},
                                            {"Max Vdrop", "E1ShuntPwrEdit", &Shunt::ShuntPwr},
                                            {"Serial no.", "ES1SerialNrEdit", &Shunt::SerialNr},
                                            {"Cal. due", "ES1CalDueEdit", &Shunt::CalDue},
                                            {"Unc.(ppm)", "UncES1Edit", &Shunt::Unc}}) {
        QLineEdit *field = widgets::textField(name);
        m_externalFields.emplace_back(field, text);
        // textEdited ignores setText, so showExternal can fill or blank the fields without
        // changing a shunt. It enables them only for numbers from 1 to extShuntCount, which keeps
        // number - 1 a valid index; with 0 the call to at would throw.
        connect(field, &QLineEdit::textEdited, this, [this, text](const QString &typed) {
            const int number = m_session.settings.equipment.extShuntUsed;
            m_session.settings.equipment.ExtShunts.at(std::size_t(number - 1)).*text = typed;
            m_session.ChangesMade = true;
        });
        // Each pass overwrites the member, so it ends up as the last heading. The uncertainty must
        // stay last in the list, since showExternal also takes its field from the back of
        // m_externalFields.
        grid->addWidget(m_externalUncertainty = widgets::label({}, title), 0, column);
        grid->addWidget(field, 1, column++);
    }
    return fields;
}

void AutoEquipmentPanel::showSettings()
{
    m_live.show();
    const EquipmentSettings &equipment = m_session.settings.equipment;
    // Must be a copy: later edits change the settings, while followModules needs the values as
    // they stood when shown.
    m_scanned = equipment.shunts;
    for (std::size_t index = 0; index < m_rows.size(); ++index)
        m_rows[index].value->setText(equipment.shunts[index].Value);
    // The clamp keeps a stored number beyond the list from deselecting the combo. If the index
    // stays the same no signal comes, but showChoice refreshes the external fields anyway.
    m_externalChoice->setCurrentIndex(std::clamp(equipment.extShuntUsed, 0, extShuntCount));
    showChoice();
}

void AutoEquipmentPanel::showISO(bool isISO)
{
    m_isISO = isISO;
    showChoice();
}

void AutoEquipmentPanel::choose(Equipment kind)
{
    EquipmentSettings &equipment = m_session.settings.equipment;
    // Clicking the current kind again neither rests the equipment nor asks for the address again.
    if (equipment.equipment == kind)
        return;
    // Without an acceptable address the choice falls back to the plain AutoCalibrator, and
    // showChoice moves the tick there.
    if (kind == Equipment::ModularAutoCalibrator && !askAddress())
        kind = Equipment::AutoCalibrator;
    // Comes before the new kind is stored, while the settings still name the equipment to be
    // rested. A failure is ignored and does not stop the change.
    if (m_session.link.isOpen())
        m_session.equipment.rest(m_steps, [](const Result<void> &) {}); // the old one may be gone already
    equipment.equipment = kind;
    m_session.ChangesMade = true;
    // The test asks about the kind just stored, so this loop must follow the assignment. The rows'
    // fields are enabled later, by showChoice.
    for (int index = 0; m_session.equipment.isAutoCalibrator() && index < usualRows; ++index)
        m_rows[std::size_t(index)].reads->setCurrentIndex(1);
    if (kind == Equipment::AutoCalibrator && m_session.link.isOpen())
        prepareAutoCalibrator();
    showChoice();
}

bool AutoEquipmentPanel::askAddress()
{
    QString &address = m_session.settings.equipment.TVK_IPAddr;
    // A cancelled question counts as an empty answer, which lacks the prefix and so ends in the
    // complaint and false.
    const QString typed = platform::askText("TVKCal IP Address",
                                            "Enter Modular AutoCalibrator IP address (read dip SW2)", address)
                              .value_or(QString())
                              .trimmed();
    const QString network = "192.168.127.";
    if (typed.startsWith(network)) {
        address = typed;
        bool isNumber = false;
        // Only the part after the prefix is read as a number: 10 passes, while 254, 0, letters or
        // nothing at all are refused.
        const int host = typed.sliced(network.size()).toInt(&isNumber);
        if (isNumber && host >= 1 && host <= 253)
            return true;
    }
    complain("Error: IP Address must follow the form 192.168.127.x,\r\nwhere x is from 1 to 253");
    return false;
}

void AutoEquipmentPanel::prepareAutoCalibrator()
{
    // The check box is hidden for this kind, so the user could not clear it afterwards.
    m_usesExternal->setChecked(false);
    using enum RelayCalibrator::Port;
    // The kind is already stored by now; if sending fails, the user is warned and the choice
    // stands.
    m_session.equipment.relays.PortOutput(m_steps, {{Data, 128}, {Control, 6}, {Control, 7}},
                                          [](const Result<void> &sent) {
                                              if (!sent)
                                                  warn(sent.error());
                                          });
}

void AutoEquipmentPanel::showChoice()
{
    const Equipment kind = chosen();
    m_kinds->button(int(kind))->setChecked(true);
    const bool isNone = kind == Equipment::None, isModular = kind == Equipment::ModularAutoCalibrator;
    m_test->setVisible(isOneOf(kind, Equipment::AutoCalibrator, Equipment::AutoVSource));
    m_test->setText(kind == Equipment::AutoVSource ? "Auto V Source..." : "AutoCalibrator...");
    m_optimized->setVisible(isNone && !isOneOf(m_session.tester.settings.SystemType, 1, 3, 7));
    m_usesExternal->setVisible(isNone);
    m_uncertaintyTitle->setVisible(m_isISO);
    const bool hasShunts = m_session.equipment.isAutoCalibrator();
    for (int index = 0; index < shuntCount; ++index) {
        const Row &row = m_rows[std::size_t(index)];
        for (QWidget *cell : row.all())
            cell->setVisible(index < usualRows || isModular);
        // Has to follow the loop over all cells, which would otherwise show the uncertainty again
        // when ISO is off.
        row.uncertainty->setVisible(m_isISO && (index < usualRows || isModular));
        row.title->setText(QString(hasShunts ? "S%1" : "R%1").arg(index + 1));
        followReads(index);
    }
    showExternal();
}

// Whatever the answer, the shunt keeps the value that is typed.
void AutoEquipmentPanel::CalibrateShunt()
{
    platform::ask({.text = "Auto-Calibrate Shunt", .buttons = {platform::Button::Yes, platform::Button::No}});
}

// Value, serial number and due date describe a shunt, so they are locked while the meter reads
// current. Drop and offset stay editable.
void AutoEquipmentPanel::followReads(int index)
{
    const Row &row = m_rows[std::size_t(index)];
    const bool readsShunt = row.reads->currentIndex() == 1;
    for (QLineEdit *field : {row.value, row.serial, row.due})
        field->setEnabled(readsShunt);
}

void AutoEquipmentPanel::checkDrop(QLineEdit *field, const QString &usual)
{
    // The copy keeps the rejected text for the message. The field is corrected before the warning,
    // so if editingFinished comes again when focus moves, it finds a number and stays quiet.
    const QString typed = field->text();
    if (numberIn(typed))
        return;
    field->setText(usual);
    field->setFocus();
    warn(typed + " is not a valid value.  Please try again");
}

void AutoEquipmentPanel::restoreDefaults()
{
    // Touches the first four rows only, and leaves offsets, serial numbers, due dates and
    // uncertainties as they are. Setting a value runs its textChanged handler, which stores it and
    // reassigns the modules.
    for (int index = 0; index < usualRows; ++index) {
        const Row &row = m_rows[std::size_t(index)];
        row.reads->setCurrentIndex(1);
        row.value->setText(usualValues[index]);
        row.drop->setText(usualDrops[index]);
        followReads(index);
    }
}

void AutoEquipmentPanel::showExternal()
{
    const EquipmentSettings &equipment = m_session.settings.equipment;
    const int number = equipment.extShuntUsed;
    const bool isChosen = number >= 1 && number <= extShuntCount;
    for (const auto &[field, text] : m_externalFields) {
        // With no external shunt chosen the fields go blank. Trimming affects the display only,
        // since setText does not trigger the handler that stores typed text.
        field->setText(isChosen ? (equipment.ExtShunts[std::size_t(number - 1)].*text).trimmed() : QString());
        // A chosen shunt stays readable while external shunts are switched off; it just cannot be
        // edited.
        field->setEnabled(isChosen && equipment.usesExtShunt);
    }
    m_externalFields.back().first->setVisible(m_isISO);
    m_externalUncertainty->setVisible(m_isISO);
}

} // namespace calibration
