#include "engine/dialogs/diagnostics/debuggroups.h"

#include "engine/base/events/notices.h"
#include "engine/dialogs/channelbox.h"
#include "engine/dialogs/diagnostics/debugoperations.h"
#include "engine/dialogs/places.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/calibration.h"
#include "engine/start/board/channelmemory.h"
#include "engine/watchdogs/events.h"
#include "platform/messages.h"
#include "records/holdstest.h"
#include "widgets/fields/controls.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QTimer>

namespace engine::dialogs::debuggroup {
namespace {

using namespace widgets;

constexpr int lastByte = 255, lastWord = 65535, lastSmbPosition = 11, lastStep = 127;

// Fields with their captions above them, four side by side, and buttons underneath.
class Group : public QGroupBox
{
public:
    explicit Group(const QString &title) : QGroupBox(title)
    {
        auto *layout = new QVBoxLayout(this);
        layout->setSpacing(2);
        m_fields->setHorizontalSpacing(fontMetrics().height() / 2);
        layout->addLayout(m_fields);
        layout->addLayout(m_buttons);
    }

    template<typename Field>
    Field *field(const QString &caption, Field *control)
    {
        const int place = m_fields->count() / 2, line = place / perLine * 2;
        m_fields->addWidget(label(control->objectName() + "Label", caption), line, place % perLine);
        m_fields->addWidget(control, line + 1, place % perLine);
        return control;
    }

    QPushButton *command(const QString &name, const QString &caption, std::function<void()> clicked)
    {
        QPushButton *added = button(name, caption, std::move(clicked));
        const int place = m_buttons->count();
        m_buttons->addWidget(added, place / perLine, place % perLine);
        return added;
    }

private:
    static constexpr int perLine = 4;

    QGridLayout *m_fields = new QGridLayout, *m_buttons = new QGridLayout;
};

// One command for one channel.
QWidget *channelCommand(const QString &title, const QString &name, const QString &caption, void (*send)(int))
{
    auto *channel = new ChannelBox(name + "ChanSE");
    return group(title, row({label(name + "ChanLabel", "Channel"), channel,
                             button(name + "Btn", caption, [=] { send(channel->channel()); })}));
}

bool mayReset(int channel)
{
    return !records::holdsTest(base::shared().positions[channel])
           || platform::confirmCarefully(
               QString("There is a test on channel %1. A reset in its board ends it.\n"
                       "Do you want to reset the channel?")
                   .arg(base::shownNumber(channel)));
}

void sendHeld(const std::function<void()> &send)
{
    base::orWarn(runHeld([&] {
        send();
        return Result<void>();
    }));
}

class AutoReset : public Group
{
public:
    AutoReset() : Group("Auto reset to lost current control")
    {
        layout()->addWidget(m_result);
        m_timer->setObjectName("AutoResetTimer");
        m_timer->callOnTimeout(this, [this] { m_guard.run([this] { tick(); }); });
    }

private:
    void setRunning(bool running)
    {
        m_board->setReadOnly(running);
        m_period->setReadOnly(running);
        m_switch->setText(running ? "Stop" : "Start");
        if (!running)
            return m_timer->stop();
        m_result->clear();
        m_timer->start(std::chrono::seconds(m_period->value()));
    }

    void tick()
    {
        if (const std::optional<int> channel = channelWithoutCurrentControl(m_board->value())) {
            m_result->setText(
                QString("Channel %1 has lost current control.").arg(base::shownNumber(*channel)));
            setRunning(false);
        } else {
            ResetBoard(m_board->value());
        }
    }

    QSpinBox *m_board =
        field("Board address", spinBox("ResetBoardSE", 0, base::shared().boards.count() - 1, 0));
    QSpinBox *m_period = field("Period", spinBox("ResetPeriodSE", 5, 120, 10));
    QTimer *m_timer = new QTimer(this);
    QPushButton *m_switch = command("AutoResetBtn", "Start", [this] { setRunning(!m_timer->isActive()); });
    QLineEdit *m_result = readOnlyField("ResetResultEdit");
    watchdogs::TickGuard m_guard{Place::DebugPanel};
};

} // namespace

QWidget *autoReset()
{
    return new AutoReset;
}

QWidget *blankRF1()
{
    return channelCommand("Blank RF1", "Blank", "Reset Channel in FW", [](int channel) {
        mayReset(channel) ? link::terminateTest(channel, link::Afterwards::Unchanged) : void();
    });
}

QWidget *sendBin()
{
    using enum link::Processor;
    auto *box = new Group("Send bin to PIC");
    const auto offer = [box](const QString &name, const QString &caption, link::Processor target) {
        box->command(name, caption, [target] { base::orWarn(sendProcessorImage(target)); });
    };
    offer("SendCom1Btn", "Send COM 1", Com1);
    offer("SendCom2Btn", "Send COM 2", Com2);
    offer("SendPic1Btn", "Send dsPIC 1", DsPic1);
    offer("SendPic2Btn", "Send dsPIC 2", DsPic2);
    box->layout()->addWidget(button("TogglePicBtn", "ToggleR950PicComm", [] { link::TogglePicComm(0); }));
    return box;
}

QWidget *smbValueWrite()
{
    auto *box = new Group("SMB3 write");
    auto *board = box->field("Board address", spinBox("SmbBoardSE", 0, link::maxBoards - 1, 0));
    auto *position = box->field("Position", spinBox("SmbPositionSE", 0, lastSmbPosition, 0));
    auto *address = box->field("SMB address", spinBox("SmbAddressSE", 0, lastByte, 0));
    auto *value = box->field("Data Value", spinBox("SmbValueSE", 0, lastWord, 0));
    const auto write = [=](int size) {
        const auto word = quint16(value->value());
        link::SendSmbDataBlock(board->value(), position->value(), quint8(address->value()),
                               platform::bytesOf(word).first(size));
    };
    box->command("WriteWordBtn", "Write word", [=] { write(2); });
    box->command("WriteByteBtn", "Write byte", [=] { write(1); });
    return box;
}

QWidget *smbGenericWrite()
{
    static constexpr char sentence[] = "This sentence is written to the battery to test its bus.";
    constexpr int length = sizeof sentence - 1;
    static_assert(length == 56);
    auto *box = new Group("SMB3 write");
    auto *board = box->field("Board addr", spinBox("GenericBoardSE", 0, link::maxBoards - 1, 0));
    auto *position = box->field("Position", spinBox("GenericPositionSE", 0, lastSmbPosition, 8));
    auto *first = box->field("Start addr", spinBox("GenericStartSE", 0, lastByte, 0));
    auto *last = box->field("End addr", spinBox("GenericEndSE", 0, lastByte, 0));
    auto *bus = box->field("Bus addr", spinBox("GenericBusSE", 0, lastByte, 0));
    auto *count = box->field("Byte num", spinBox("GenericCountSE", 0, lastByte, length));
    auto *type = box->field("Bus type", spinBox("GenericTypeSE", 1, 2, 2));
    auto *checksum = box->field("Checksum", spinBox("GenericChecksumSE", 0, lastByte, 204));
    box->command("WriteGenericBtn", "Write generic", [=] {
        link::SendSmbWrite({.smbBoard = board->value(),
                            .position = position->value(),
                            .busAddress = quint8(bus->value()),
                            .startRegister = quint8(first->value()),
                            .endRegister = quint8(last->value()),
                            .count = quint8(count->value()),
                            .busType = quint8(type->value()),
                            .checksum = quint8(checksum->value()),
                            .data = sentence});
    });
    return box;
}

QWidget *activePulse()
{
    constexpr int currentLevels = 1, powerLevels = 3, highestLevel = std::numeric_limits<int>::max();
    auto *box = new Group("SetActivePulse");
    auto *channel = box->field("Channel", new ChannelBox("PulseChanSE"));
    auto *step = box->field("Step", spinBox("PulseStepSE", 1, lastStep, 2));
    auto *high = box->field("Hi Value", spinBox("PulseHighSE", 0, lastWord, 0));
    auto *low = box->field("Lo Value", spinBox("PulseLowSE", 0, lastWord, 0));
    auto *mode = box->field("Mode", choice("PulseModeCombo", {"Current", "Power"}));
    QObject::connect(mode, &QComboBox::currentIndexChanged, box, [=](int isPower) {
        for (QSpinBox *level : {high, low})
            level->setMaximum(isPower ? highestLevel : lastWord);
    });
    box->command("SetPulseBtn", "Set it", [=] {
        link::SetActivePulse(channel->channel(), step->value() - 1,
                             mode->currentIndex() == 0 ? currentLevels : powerLevels, quint32(high->value()),
                             quint32(low->value()));
    });
    return box;
}

QWidget *uploadMemory(QPlainTextEdit &memo)
{
    auto *box = new Group("Upload memory block");
    auto *channel = box->field("Channel", new ChannelBox("UploadChanSE", 1));
    auto *offset = box->field("Offset", spinBox("UploadOffsetSE", 0, lastWord, start::endAreaAddress));
    auto *bytes = box->field("Bytes", spinBox("UploadBytesSE", 0, start::maxSegmentRead, 320));
    const auto show = [&memo](const Result<QStringList> &lines) {
        memo.setPlainText(lines.value_or(QStringList()).join(u'\n'));
        return lines.map([](const QStringList &) {});
    };
    const auto upload = [=](ReadMethod method) {
        base::orWarn(runHeld([&] {
            return show(
                dumpMemoryBlock(channel->channel(), quint16(offset->value()), bytes->value(), method));
        }));
    };
    box->command("OldMethodBtn", "Old method", [=] { upload(ReadMethod::Old); });
    box->command("NewMethodBtn", "New method", [=] { upload(ReadMethod::New); });
    box->command("AllStepsBtn", "All steps", [=] { base::orWarn(show(dumpAllSteps(channel->channel()))); });
    box->command("AllERsBtn", "All ERs",
                 [=] { base::orWarn(show(dumpAllEndsAndReports(channel->channel()))); });
    return box;
}

QWidget *r950Calibration()
{
    return channelCommand("Send R950 DAC Cal", "R950Cal", "Send CAL",
                          [](int channel) { start::SendCalTable(channel); });
}

QWidget *labCalibration()
{
    return channelCommand("Send LAB 10 ms DAC Cal", "LabCal", "Send CAL",
                          [](int channel) { start::SendCalConstants(channel); });
}

QWidget *readMemoryButton()
{
    constexpr int length = 2048;
    return button("ReadMemoryBtn", "Read memory", [] {
        base::orWarn(start::UploadChannelMemory(0, start::MemoryArea::PulseSamples, 0, length));
    });
}

QWidget *forceJumpReport()
{
    auto *box = new Group("Force, Jump, Report");
    auto *channel = box->field("Channel", new ChannelBox("ForceChanSE", 1));
    auto *from = box->field("From", spinBox("ForceFromSE", 1, lastStep + 1, 2));
    auto *to = box->field("To", spinBox("ForceToSE", 1, lastStep + 1, 2));
    auto *code = box->field("ES", spinBox("ForceCodeSE", 0, lastByte, 2));
    box->command("ForceStepBtn", "Force step",
                 [=] { sendHeld([=] { ChForceStepDLL(channel->channel()); }); });
    box->command("JumpBtn", "Jump", [=] {
        sendHeld(
            [=] { ChForceStepFromToDLL(channel->channel(), from->value(), to->value(), code->value(), 0); });
    });
    box->command("ReportBtn", "Report",
                 [=] { sendHeld([=] { link::SendGotoStep(channel->channel(), code->value()); }); });
    return box;
}

QWidget *fastSegment()
{
    auto *box = new Group("FastTxSegNEW");
    auto *channel = box->field("Channel", new ChannelBox("FastChanSE"));
    auto *length = box->field("DataLen", spinBox("FastLengthSE", 1, longestTestSegment, longestTestSegment));
    auto *address = box->field("Address", textField("FastAddressEdit", "0x0C00"));
    auto *reply = box->field({}, checkBox("FastReplyCheck", "Status reply"));
    box->command("FastSendBtn", "Send it", [=] {
        const auto send = [&] {
            return sendTestSegment(channel->channel(), length->value(), address->text(), reply->isChecked());
        };
        base::orWarn(runHeld(send, {"Click OK to send the message", "Sent. Click OK to proceed"}));
    });
    return box;
}

} // namespace engine::dialogs::debuggroup
