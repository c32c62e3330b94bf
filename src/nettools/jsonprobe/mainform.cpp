#include "nettools/jsonprobe/mainform.h"

#include "formats/rootconfig.h"
#include "nettools/jsonprobe/regimeform.h"
#include "nettools/jsonprobe/replytext.h"
#include "nettools/jsonprobe/templates.h"
#include "passwords/passwords.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/remote/message.h"
#include "widgets/fields/controls.h"

#include <QFontDatabase>
#include <QJsonArray>
#include <QJsonDocument>
#include <QPlainTextEdit>
#include <QRegularExpression>

namespace jsonprobe {
namespace {

using namespace widgets;

constexpr int mostChannels = 2048, buttonsAbreast = 14;
constexpr int editorColumns = 52, editorLines = 22;

QPlainTextEdit *editor(const QString &name, const QString &text = {})
{
    auto *made = new QPlainTextEdit(text);
    made->setObjectName(name);
    made->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    made->setTabChangesFocus(true);
    const QFontMetrics metrics = made->fontMetrics();
    made->setMinimumSize(editorColumns * metrics.averageCharWidth(), editorLines * metrics.lineSpacing());
    return made;
}

void showError(const QString &sentence)
{
    platform::notify({.text = sentence, .severity = platform::Severity::Error});
}

// The tester's own where there is one on this computer.
QString passwordSettings()
{
    const Result<formats::RootConfig> root = formats::readRootConfig();
    if (root && platform::fileExists(root->systemFolder() + "\\System.ini"))
        return root->systemFolder() + "\\System.ini";
    return platform::userStorePath("JsonProbe");
}

} // namespace

TMainForm::TMainForm() : Dialog("MainForm", "TvkNet JSON Test Application")
{
    setWindowFlags(Qt::Window);
    IPEdit = textField("IPEdit", "127.0.0.1");
    PortSE = spinBox("PortSE", 0, std::numeric_limits<quint16>::max(), records::remote::defaultJsonPort);
    ChanSE = spinBox("ChanSE", 1, mostChannels, 1);
    ConnectBtn = button("ConnectBtn", {}, [this] { ConnectBtnClick(); });
    add(row({label("IPLabel", "IP address"), IPEdit, label("PortLabel", "Port"), PortSE, ConnectBtn, stretch,
             label("ChanLabel", "Channel"), ChanSE}));
    add(templateButtons());
    add(editors(), 1);

    RegimeForm = new TRegimeForm(*this);
    setContextMenuPolicy(Qt::ActionsContextMenu);
    addAction(action(this, {"EnterPassword1", "Enter Password"}, [this] { EnterPassword1Click(); }));
    TCP.OnDataAvailable = [this](const QByteArray &block) {
        ReplyMemo->setPlainText(shownReply(block, SystemMode));
    };
    TCP.OnConnectionClosed = [this] { showConnection(); };
    connect(ChanSE, &QSpinBox::valueChanged, this, &TMainForm::addressMessage);
    showConnection();
}

// The long groups begin a row of their own.
QWidget *TMainForm::templateButtons()
{
    using records::remote::Group;
    auto *panel = new QWidget;
    auto *grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    int place = 0;
    for (const Template &each : allTemplates()) {
        const Group group{quint16(each.FClass)};
        if (each.FNum == 1
            && platform::isOneOf(group, Group::ChannelStatus, Group::ChannelCommand, Group::SmartBattery))
            place = (place + buttonsAbreast - 1) / buttonsAbreast * buttonsAbreast;
        const bool isEcho = group == Group::Link;
        QPushButton *made =
            button(isEcho ? "Msg_0_Btn" : QString("Msg_%1_%2_Btn").arg(each.FClass).arg(each.FNum),
                   isEcho ? "Echo" : QString("(%1, %2)").arg(each.FClass).arg(each.FNum),
                   [this, &each] { writeTemplate(each); });
        made->setToolTip(each.hint);
        grid->addWidget(made, place / buttonsAbreast, place % buttonsAbreast);
        ++place;
    }
    return panel;
}

QWidget *TMainForm::editors()
{
    SendMemo = editor("SendMemo", "{\n  \"Protocol\": \"TvkNet JSON\",\n  \"FClass\": 1,\n  \"FNum\": 2\n}");
    ReplyMemo = editor("ReplyMemo");
    SendBtn = button("SendBtn", "Send", [this] { SendBtnClick(); });
    QPushButton *format =
        button("FormatBtn", "Format reply", [this] { ReplyMemo->setPlainText(reindented(reply())); });
    return row({column({label("SendLabel", "Send message"), SendMemo, row({stretch, SendBtn})}),
                column({label("ReplyLabel", "Reply"), ReplyMemo, row({stretch, format})})});
}

void TMainForm::write(const QString &request)
{
    SendMemo->setPlainText(request);
}

// A selected channel can't be started by its number.
void TMainForm::writeTemplate(const Template &request)
{
    const bool isStart = request.FClass == 6 && request.FNum == 2;
    write((isStart && m_hasSelected ? startOfSelection() : request).text(ChanSE->value() - 1));
}

void TMainForm::addressMessage(int number)
{
    static const QRegularExpression channel(R"("Chan"\s*:\s*\K-?[0-9]+)"),
        onlyOneOfList(R"("Chans"\s*:\s*\[\s*\K[0-9]+(?=\s*\]))");
    m_hasSelected = false;
    QString message = SendMemo->toPlainText();
    if (message.contains(channel) || message.contains(onlyOneOfList))
        write(message.replace(channel, QString::number(number - 1))
                  .replace(onlyOneOfList, QString::number(number)));
}

void TMainForm::clearReply()
{
    ReplyMemo->clear();
}

QString TMainForm::reply() const
{
    return ReplyMemo->toPlainText();
}

void TMainForm::ConnectBtnClick()
{
    if (const Result<void> done = isConnected() ? TCP.SetConnected(false) : connectToTester(); !done)
        showError(done.error());
    showConnection();
}

Result<void> TMainForm::connectToTester()
{
    return TCP.SetPort(QString::number(PortSE->value()))
        .and_then([this] { return TCP.SetAddress(IPEdit->text()); })
        .and_then([this] { return TCP.Connect(); })
        .and_then([this](bool isOpen) -> Result<void> {
            if (!isOpen)
                return failure("Connection failed.");
            SystemMode = nettools::DetectSystemMode();
            return {};
        });
}

void TMainForm::showConnection()
{
    IPEdit->setEnabled(!isConnected());
    PortSE->setEnabled(!isConnected());
    SendBtn->setEnabled(isConnected());
    ConnectBtn->setText(isConnected() ? "Disconnect" : "Connect");
    m_hasSelected &= isConnected();
}

void TMainForm::SendBtnClick()
{
    QString text = SendMemo->toPlainText();
    if (text.isEmpty())
        return platform::notify({"No data to send. Please enter valid input."});
    if (!text.endsWith(u'\n'))
        text += u'\n';
    const QJsonValue params = QJsonDocument::fromJson(text.toUtf8())["params"];
    if (params["FClass"] == 6 && (params["FNum"] == 1 || params["FNum"] == 2))
        m_hasSelected = !params["Chans"].toArray().isEmpty();
    TCP.SendData(platform::toAnsi(text.replace(u'\n', "\r\n")));
}

void TMainForm::EnterPassword1Click()
{
    const QString typed = platform::askSecret("Admin password", "Enter password").value_or(QString());
    const Result<bool> isRight = passwords::matchesSetting(passwordSettings(), passwords::master, typed);
    if (!isRight)
        showError(isRight.error());
    else if (*isRight)
        RegimeForm->show();
    else
        platform::notify({"Password incorrect"});
}

} // namespace jsonprobe
