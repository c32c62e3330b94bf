#include "engine/customer/vesk/windows/adminbox.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/customer/colors.h"
#include "engine/customer/vesk/login.h"
#include "engine/customer/vesk/outputs.h"
#include "engine/customer/vesk/results.h"
#include "engine/customer/vesk/windows/passwordform.h"
#include "engine/customer/vesk/windows/testconfform.h"
#include "platform/messages.h"
#include "platform/processes/programs.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/filedialogs.h"

#include <QVBoxLayout>

namespace engine::customer::vesk {

using namespace widgets;

namespace {

std::optional<quint8> askByte(const QString &prompt, const QString &proposal)
{
    const std::optional<QString> answer = platform::askText("DIGITAL output", prompt, proposal);
    if (!answer)
        return std::nullopt;
    if (const int number = platform::parseInt(*answer).value_or(-1); std::in_range<quint8>(number))
        return quint8(number);
    platform::notify({.text = '"' + *answer + "\" is not a number from 0 to 255. Nothing was sent."});
    return std::nullopt;
}

void start(const QString &program, const QStringList &arguments)
{
    if (const Result<qint64> started = platform::startProgram(program, arguments); !started)
        platform::notify({.text = started.error(), .severity = platform::Severity::Error});
}

} // namespace

AdminGroupBox::AdminGroupBox(Station &station, std::function<int()> selectedChannel)
    : QGroupBox("Administrator"),
      m_station(station),
      m_selectedChannel(std::move(selectedChannel)),
      m_mode(label("AdminModeLabel")),
      m_password(secretField("PWEdit")),
      m_administratorLogin(button("AdmLoginBtn", {}, [this] { logInOrOut(Mode::Administrator); })),
      m_engineerLogin(button("EngLoginBtn", {}, [this] { logInOrOut(Mode::Engineering); }))
{
    constexpr int modePoints = 14;
    setObjectName("AdminGroupBox");
    setEmphasis(*m_mode, modePoints);
    m_administratorCommands =
        row({button("SetPWBtn", "Set Adm. password", [this] { changePassword(Mode::Administrator); }),
             button("SetEngPWBtn", "Set Eng. password", [this] { changePassword(Mode::Engineering); }),
             button("DigOutBtn", "Force digital output", [this] { forceDigitalOutput(); })});
    const auto configure = [this] {
        m_configWindow.open([this] { return new TVESKTestConfForm(m_station, this); }, Qt::NonModal);
    };
    m_sharedCommands =
        row({button("KVELBtn", "KVEL", [this] { openDataFileIn("KVELclient2", {"Default.QCT"}); }),
             button("DataScopeBtn", "Data Scope", [this] { openDataFileIn("DataScope2"); }),
             button("ProcedureWorkbenchBtn", "Procedure Workbench", [this] { openEditor(); }),
             button("TestConfigBtn", "Test Configuration", configure),
             button("SaveXLSBtn", "Save as CSV", [this] { SaveXLSBtnClick(); })});
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(row(
        {label("PWLabel", "Password"), m_password, m_administratorLogin, m_engineerLogin, stretch, m_mode}));
    layout->addWidget(row({m_sharedCommands, m_administratorCommands}));
    refresh();
}

void AdminGroupBox::refresh()
{
    const bool isAdministrator = m_station.AdminMode == Mode::Administrator;
    m_sharedCommands->setEnabled(!m_station.isInProduction());
    m_administratorCommands->setEnabled(isAdministrator);
    QPalette colors;
    if (m_station.isInProduction()) {
        m_mode->setText("Production");
        m_administratorLogin->setText("Administrator LOG IN");
        m_engineerLogin->setText("Engineering LOG IN");
        m_configWindow.close();
        m_passwordWindow.close();
    } else {
        m_mode->setText(isAdministrator ? "Administrator" : "Engineer");
        m_administratorLogin->setText(isAdministrator ? "Administrator LOG OUT" : "Engineering LOG OUT");
        m_engineerLogin->setText(m_administratorLogin->text());
        colors.setColor(QPalette::Window, isAdministrator ? Colors::yellow : Colors::fuchsia);
        colors.setColor(QPalette::WindowText, Colors::black);
    }
    setAutoFillBackground(true);
    setPalette(colors);
}

void AdminGroupBox::logInOrOut(Mode role)
{
    const QString typed = m_password->text();
    m_password->clear();
    const QPointer self(this);
    const bool logsIn = m_station.isInProduction() && passwordMatches(m_station.SetupData, role, typed);
    if (!self)
        return;
    m_station.AdminMode = logsIn ? role : Mode::Production;
    refresh();
}

void AdminGroupBox::openDataFileIn(const QString &program, const QStringList &afterFile) const
{
    const int channel = m_selectedChannel();
    const QString path =
        base::shared().positions.has(channel) ? base::findActiveDataFile(channel) : QString();
    start(program, path.isEmpty() ? QStringList() : QStringList(path) + afterFile);
}

void AdminGroupBox::openEditor() const
{
    start("ProcedureWorkbenchProject",
          m_station.AdminMode == Mode::Engineering ? QStringList("VESK_ENG_MODE") : QStringList());
}

void AdminGroupBox::changePassword(Mode role)
{
    m_passwordWindow.close();
    m_passwordWindow.open(
        [&] {
            auto *form = new TVESKPWForm(m_station, role, this);
            connect(form, &QDialog::accepted, this, [this] { refresh(); });
            return form;
        },
        Qt::NonModal);
}

void AdminGroupBox::forceDigitalOutput()
{
    const std::optional<quint8> address = askByte("Enter the address (0-based) ", "1");
    if (!address)
        return;
    GroupOutputs ports{};
    for (int port = 0; port < channelsPerGroup; ++port) {
        const std::optional<quint8> value =
            askByte(QString("Enter port %1 (decimal) ").arg(QChar('A' + port)), "0");
        if (!value)
            return;
        ports[port] = *value;
    }
    forceOutputs(m_station, *address, ports);
}

void AdminGroupBox::SaveXLSBtnClick()
{
    const std::optional<QString> path =
        chooseFileToSave(this, {.filters = {"Comma separated (*.csv)", "All (*.*)"}, .defaultSuffix = "csv"});
    if (!path)
        return;
    if (const Result<void> written = writeResultsAsCsv(m_station, *path); !written)
        platform::notify({.text = written.error(), .severity = platform::Severity::Error});
}

} // namespace engine::customer::vesk
