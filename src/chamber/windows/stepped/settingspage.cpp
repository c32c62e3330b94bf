#include "chamber/windows/stepped/settingspage.h"

#include "chamber/core/stepped/desk.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/serial/serialport.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QSignalBlocker>
#include <QVBoxLayout>

namespace chamber {

using namespace widgets;

namespace {

constexpr int shortestTimeout = 500, longestTime = 3000; // ms
// A start set point that can't be read. What was typed before the mistake doesn't count: 0.025 of "0.025.5".
constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();

} // namespace

template<typename Get>
QSpinBox *SettingsPage::number(const QString &name, int min, int max, Get get)
{
    QSpinBox *field = spinBox(name, min, max, min);
    connect(field, &QSpinBox::valueChanged, this, [get](int value) { get() = value; });
    m_shows->push_back([field, get] {
        const QSignalBlocker quiet(field); // what the file has out of range stays until somebody changes it
        field->setValue(get());
    });
    return field;
}

template<typename Get>
QCheckBox *SettingsPage::flag(const QString &name, const QString &caption, Get get)
{
    QCheckBox *field = checkBox(name, caption);
    connect(field, &QCheckBox::clicked, this, [get](bool isOn) { get() = isOn; });
    m_shows->push_back([field, get] { field->setChecked(get()); });
    return field;
}

template<typename Get>
QComboBox *SettingsPage::oneOf(const QString &name, std::span<const int> values, Get get)
{
    QStringList texts;
    for (const int value : values)
        texts << QString::number(value);
    QComboBox *field = choice(name, texts);
    connect(field, &QComboBox::activated, this, [get, field] { get() = field->currentText().toInt(); });
    m_shows->push_back([field, get] { field->setCurrentIndex(field->findText(QString::number(get()))); });
    return field;
}

SettingsPage::SettingsPage(stepped::Type type, Host &host)
    : m_type(type),
      m_host(host),
      CEdit(readOnlyField("CEdit")),
      CHEdit(spinBox("CHEdit", 1, 1, 1)),
      SoSEdit(new NumberField("SoSEdit")),
      AddBtn(button("AddBtn", "Add", [this] { addChamber(); })),
      RemBtn(button("RemBtn", "Delete", [this] { removeChamber(); }))
{
    auto *layout = new QVBoxLayout(this);
    QWidget *general = makeGeneral();
    m_shows = &m_showChamber;
    m_chamber = makeChamber();
    layout->addWidget(isSerial() ? row({column({general, m_chamber, stretch}), makePorts()})
                                 : row({column({general, m_chamber, stretch}), stretch}));
    layout->addWidget(row({AddBtn, RemBtn, stretch, button("SEBtn", "Save && Exit", [this] { save(); })}));
}

QWidget *SettingsPage::makeGeneral()
{
    static constexpr int dataBits[] = {7, 8}, stopBits[] = {1, 2};
    auto *form = new Form;
    form->add("Chambers:", CEdit);
    if (isSerial()) {
        form->add("Baud rate:",
                  oneOf("BaudEdit", stepped::baudRates, [this]() -> int & { return m_settings.baudRate; }));
        form->add("Data bits:",
                  oneOf("BitsEdit", dataBits, [this]() -> int & { return m_settings.dataBits; }));
        form->add("Stop bits:", oneOf("BitEdit", stopBits, [this]() -> int & { return m_settings.stopBit; }));
    } else {
        QLineEdit *port = form->add("Port:", readOnlyField("PrtEdit"));
        m_showGeneral.push_back([this, port] { port->setText(QString::number(m_settings.port)); });
    }
    form->add(
        "Timeout:",
        number("TOEdit", shortestTimeout, longestTime, [this]() -> int & { return m_settings.timeout; }),
        "ms");
    form->add("Retries:", number("RTEdit", 1, longestTime, [this]() -> int & { return m_settings.retries; }));
    if (isSerial()) {
        constexpr int longestWait = 2000;
        QSpinBox *wait = form->add(
            "Serial Rx. Delay:",
            number("RxWaitEdit", 1, longestWait, [this]() -> int & { return m_settings.rxWait; }), "ms");
        connect(wait, &QSpinBox::valueChanged, this,
                [this](int value) { m_host.memory<stepped::Desk>()->rxWait = value; });
        form->add({}, flag("CRBox", "Carriage Return (CR) Termination",
                           [this]() -> bool & { return m_settings.endsWithCr; }));
    }
    return group("General", form);
}

QWidget *SettingsPage::makeChamber()
{
    auto *form = new Form;
    form->add("Chamber:", CHEdit);
    CHEdit->setWrapping(true);
    connect(CHEdit, &QSpinBox::valueChanged, this, &SettingsPage::showChamber);
    if (isSerial()) {
        constexpr int lastPort = 255;
        QSpinBox *port = form->add(
            "COM port:", number("PortEdit", 0, lastPort, [this]() -> int & { return shown().comPort; }));
        connect(port, &QSpinBox::valueChanged, this, &SettingsPage::showPorts);
    } else {
        QLineEdit *address = form->add("Address:", textField("AddrEdit"));
        address->setPlaceholderText("XXX.XXX.XXX.XXX");
        address->setMaxLength(255);
        connect(address, &QLineEdit::textEdited, this,
                [this](const QString &text) { shown().address = text.trimmed(); });
        m_showChamber.push_back([this, address] { address->setText(shown().address); });
    }
    const int shortestInterval = isSerial() ? 250 : 500;
    form->add(
        "Poll interval:",
        number("PIEdit", shortestInterval, longestTime, [this]() -> int & { return shown().pollInterval; }),
        "ms");
    if (isSerial()) {
        constexpr int hottest = 1000, lowest = -273;
        form->add("Maximum:", number("TMaxEdit", 1, hottest, [this]() -> int & { return shown().maxTemp; }),
                  "°C");
        form->add("Minimum:",
                  number("TMinEdit", lowest, hottest, [this]() -> int & { return shown().minTemp; }), "°C");
        form->add({}, label("LimitsNote", "Please, pay attention to these settings."));
    }
    form->add({}, flag("SPBox", "Set On Start", [this]() -> bool & { return shown().setOnStart; }));
    form->add("Start set point:", SoSEdit, "°C");
    connect(SoSEdit, &QLineEdit::textEdited, this,
            [this] { shown().tempOnStart = SoSEdit->value().value_or(noNumber); });
    m_showChamber.push_back([this] {
        const double celsius = shown().tempOnStart;
        SoSEdit->setText(std::isnan(celsius) ? QString() : platform::formatMask(u"0.0#", celsius));
    });
    form->add({}, flag("ActiveBox", "Enabled", [this]() -> bool & { return shown().isActive; }));
    return group("Chamber Settings", form);
}

QWidget *SettingsPage::makePorts()
{
    const auto cell = [this](int row) {
        const Port &port = m_ports[row];
        return Cell("Chambers [" + port.chambers + ']',
                    port.chambers.contains(',') ? QColor(Qt::red) : QColor());
    };
    m_grid =
        new TableModel({{.title = "Available Ports",
                         .cell = [this](int row) { return Cell(QString("COM%1").arg(m_ports[row].number)); }},
                        {.title = "Assignments", .cell = cell, .widest = "Chambers [88, 88]"}});
    QTableView *view = tableView("Grid", m_grid);
    showAllColumns(*view);
    return column({view, button("PortRefreshBtn", "Refresh", [this] { showPorts(); })});
}

void SettingsPage::load()
{
    const auto stored = platform::IniFile::load(m_host.settingsPath());
    if (!stored)
        platform::notify({.text = stored.error(), .severity = platform::Severity::Error});
    Journal complaints; // the driver has told them
    m_settings = readSettings(m_type, stored.value_or(platform::IniFile()), complaints);
    refresh(1);
}

void SettingsPage::refresh(int chamber)
{
    const auto count = int(m_settings.chambers.size());
    CEdit->setText(QString::number(count));
    for (const auto &show : m_showGeneral)
        show();
    {
        const QSignalBlocker quiet(CHEdit);
        CHEdit->setMaximum(std::max(count, 1));
        CHEdit->setValue(chamber);
    }
    m_chamber->setEnabled(count > 0);
    RemBtn->setEnabled(count > 0);
    AddBtn->setEnabled(count < stepped::mostChambers);
    showChamber();
    showPorts();
}

void SettingsPage::showChamber()
{
    if (m_settings.chambers.empty())
        return;
    for (const auto &show : m_showChamber)
        show();
}

void SettingsPage::showPorts()
{
    if (!m_grid)
        return;
    m_ports.clear();
    for (const int number : platform::serialPorts()) {
        QStringList chambers;
        for (size_t index = 0; index < m_settings.chambers.size(); ++index) {
            if (m_settings.chambers[index].comPort == number)
                chambers << QString::number(index + 1);
        }
        m_ports.push_back({number, chambers.join(", ")});
    }
    m_grid->refresh(int(m_ports.size()));
}

void SettingsPage::addChamber()
{
    constexpr int tcpInterval = 500;
    stepped::ChamberSettings added;
    if (!isSerial())
        added.pollInterval = tcpInterval;
    m_settings.chambers.push_back(added);
    refresh(int(m_settings.chambers.size()));
}

void SettingsPage::removeChamber()
{
    m_settings.chambers.erase(m_settings.chambers.begin() + CHEdit->value() - 1);
    refresh(int(m_settings.chambers.size()));
}

QStringList SettingsPage::wrongPorts() const
{
    QStringList wrong;
    const auto &chambers = m_settings.chambers;
    for (size_t index = 0; isSerial() && index < chambers.size(); ++index) {
        const int port = chambers[index].comPort;
        if (port <= 0) {
            wrong << QString("Channel %1 has invalid Port: %2").arg(index + 1).arg(port);
            continue;
        }
        for (size_t other = 0; other < chambers.size(); ++other) {
            if (other != index && chambers[other].comPort == port)
                wrong << QString("Channel %1 & %2 has Port: %3").arg(index + 1).arg(other + 1).arg(port);
        }
    }
    return wrong;
}

bool SettingsPage::requireStartSetPoints()
{
    const auto &chambers = m_settings.chambers;
    const auto missing =
        std::ranges::find_if(chambers, [](const auto &chamber) { return std::isnan(chamber.tempOnStart); });
    if (missing == chambers.end())
        return true;
    CHEdit->setValue(int(missing - chambers.begin()) + 1);
    return SoSEdit->required("The start set point").has_value();
}

void SettingsPage::save()
{
    using platform::notify;
    using platform::Severity;
    if (const QStringList wrong = wrongPorts(); !wrong.isEmpty()) {
        notify({.text = wrong.join('\n') + "\nPlease configure non-zero & unique ports for all chambers.",
                .severity = Severity::Information});
        return;
    }
    if (!requireStartSetPoints())
        return;
    const auto content = [this] { return platform::readFile(m_host.settingsPath()).value_or(QByteArray()); };
    const QByteArray before = content();
    m_settings.isDebugOn = m_host.memory<stepped::Desk>()->isLogging();
    const auto done =
        m_host.changeSettings([this](platform::IniFile &ini) { writeSettings(m_type, m_settings, ini); });
    if (!done)
        return notify({.text = done.error(), .severity = Severity::Error});
    if (content() != before) {
        notify(
            {.text = "Please restart TvkTest32 and EVController software to enable/reflect recent settings!",
             .severity = Severity::Information});
    }
    Q_EMIT saved();
}

} // namespace chamber
