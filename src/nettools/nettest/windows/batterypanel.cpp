#include "nettools/nettest/windows/batterypanel.h"

#include "nettools/nettest/protocol/requests.h"
#include "platform/files/file.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/coloredlog.h"
#include "widgets/windows/filedialogs.h"

namespace nettest {
namespace {

using platform::bytesOf;

constexpr int genericLength = 300;
constexpr int memoColumns = 36;
constexpr int lastDataType = 4, lastFormatType = 13;
constexpr TAsSMBPosSetup exampleSetup{.BusType = 1,
                                      .DeviceAddr = smartBatteryAddress,
                                      .ClockFreqDivisor = 260,
                                      .BusLogicV = 4.85f,
                                      .AccessDelay = 50};

QByteArray bytesIn(std::initializer_list<const QSpinBox *> fields)
{
    QByteArray bytes;
    for (const QSpinBox *field : fields)
        bytes += char(field->value());
    return bytes;
}

} // namespace

BatteryPanel::BatteryPanel(RequestButtons &buttons) : QGroupBox("7: Smart Battery Commands")
{
    using namespace widgets;
    auto *fields = new Form;
    SMBTestChanSE = fields->add("Test chan", spinBox("SMBTestChanSE", 1, 96, 9));
    SMBStartAddrSE = fields->add("Start addr", spinBox("SMBStartAddrSE", 0, 255, 64));
    SMBEndAddrSE = fields->add("End addr", spinBox("SMBEndAddrSE", 0, 255, 95));
    SMBBusAddrSE = fields->add("Bus addr", spinBox("SMBBusAddrSE", 0, 255, smartBatteryAddress));
    SMBByteNumSE = fields->add("Byte num", spinBox("SMBByteNumSE", 0, 255, 1));
    SMBBusTypeSE = fields->add("Bus type", spinBox("SMBBusTypeSE", 1, 2, 1));
    SMBChecksumSE = fields->add("Checksum", spinBox("SMBChecksumSE", 0, 255, 204));
    QWidget *commands = buttons.grid(3, requests());
    commands->findChild<QWidget *>("Btn7_24")->hide();

    ReadSMB3Memo = new ColoredLog("ReadSMB3Memo", 0);
    ReadSMB3Memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    ReadSMB3Memo->setMinimumWidth(ReadSMB3Memo->fontMetrics().horizontalAdvance(QString(memoColumns, u'0')));
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(group("SMB3 write", row({fields, commands})));
    layout->addWidget(ReadSMB3Memo, 1);
}

std::vector<RequestButton> BatteryPanel::requests()
{
    using enum Request;
    constexpr auto always = RequestButton::Nothing;
    const auto bare = [this](Request kind) { return request(kind, channel()); };
    const auto empty = [this](Request kind) { return fullSized(kind, genericLength); };
    const auto addressed = [this](int length) {
        return [=, this](Request kind) {
            return fullSized(kind, length, bytesIn({SMBBusAddrSE, SMBStartAddrSE}));
        };
    };
    const auto writeBytes = [this](Request kind) {
        return writeFile(kind, bytesIn({SMBStartAddrSE, SMBByteNumSE}), sizeof(TAsSMBWriteBytes::Data));
    };
    const auto writeGeneric = [this](Request kind) {
        return writeFile(kind, busAccess(), sizeof(TAsSMBGenericWrite::Data));
    };
    const auto readGeneric = [this](Request kind) { return fullSized(kind, genericLength, busAccess()); };
    const auto setSetup = [this](Request kind) { return request(kind, channel(), bytesOf(exampleSetup)); };
    const auto readEntry = [this](Request kind) {
        return request(kind, channel(), bytesOf(TSMBScanListEntry{.Index = u8(SMBStartAddrSE->value() - 1)}));
    };
    return {{"Gen info 1", SmbInfo, bare},
            {"Suspend 2", SmbStopScanning, bare},
            {"Resume 3", SmbStartScanning, empty},
            {"Read 4", SmbReadWord, addressed(2)},
            {"Get ScanList 5", SmbScanList, addressed(1), always},
            {"Get RawData 6", SmbRawData, addressed(0), always},
            {"Hdr ScanList 7", SmbHeaderScanList, addressed(1), always},
            {"Hdr RawData 8", SmbHeaderRawData, addressed(0), always},
            {"WriteBytesA 9", SmbWriteBytes, writeBytes, always,
             "Write up to 60 bytes of data to a specific register."},
            {"Write generic 10", SmbGenericWrite, writeGeneric, RequestButton::AnyLink,
             "Write up to 256 bytes of data to a specific register."},
            {"Read generic 11", SmbGenericRead, readGeneric},
            {"Get data 12", SmbGenericReadData, empty},
            {"ReadSMBHdr 13", SmbReadHeader, bare, always},
            {"GetPosSetup 14", SmbGetSetup, bare, always},
            {"SetPosSetup 15", SmbSetSetup, setSetup, always},
            {"ReadEntry 20", SmbReadEntry, readEntry, always},
            {"WriteEntry 21", SmbWriteEntry, [this](Request) { return writeEntry(); }, always},
            {"ClearScanList 22", SmbClearList, bare, always},
            {"SaveScanList 23", SmbSaveList, bare, always},
            {"RfshScanList 24", SmbRefreshList, bare, always}};
}

int BatteryPanel::channel() const
{
    return SMBTestChanSE->value() - 1;
}

QByteArray BatteryPanel::fullSized(Request kind, int length, QByteArrayView payload) const
{
    return sizedRequest(kind, channel(), length, echoSize, payload);
}

// As TAsSMBGenericRead has it.
QByteArray BatteryPanel::busAccess() const
{
    return bytesIn({SMBBusAddrSE, SMBStartAddrSE, SMBEndAddrSE, SMBByteNumSE, SMBBusTypeSE, SMBChecksumSE});
}

Asked BatteryPanel::writeFile(Request kind, const QByteArray &head, int mostBytes)
{
    using platform::File;
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Data to write", .filters = {"Binary file (*.bin)", "All files (*)"}});
    if (!path)
        return std::nullopt;
    const Result<QByteArray> data = File::open(*path, File::Mode::Read).and_then([&](const File &file) {
        return file.readAt(0, mostBytes);
    });
    if (data)
        return fullSized(kind, genericLength, head + *data);
    platform::notify({.text = data.error(), .severity = platform::Severity::Error});
    return std::nullopt;
}

Asked BatteryPanel::writeEntry() const
{
    const auto isUpTo = [](std::optional<int> number, int last) { return number >= 0 && number <= last; };
    const auto length = askWholeNumber("Enter Register length", "Len (0-255)", "2");
    const auto dataType = length ? askWholeNumber("Enter Data Type", "Data Type (0-4)", "2") : std::nullopt;
    if (!isUpTo(dataType, lastDataType))
        return std::nullopt;
    const auto errorValue = askWholeNumber("Enter Error Value", "Error Value (0-65535)", "65534");
    const auto format =
        errorValue ? askWholeNumber("Enter Format Type", "Format Type (0-13)", "2") : std::nullopt;
    if (!isUpTo(format, lastFormatType))
        return std::nullopt;
    const auto designator = platform::askText("Enter Designator", "Designator\n(up to 25 Charaters)");
    if (!designator)
        return std::nullopt;

    TSMBScanListEntry entry{.Index = u8(SMBStartAddrSE->value() - 1),
                            .reg_addrs = u8(SMBStartAddrSE->value()),
                            .Len = u8(*length),
                            .data_type = u8(*dataType),
                            .ErrorVal = u16(*errorValue),
                            .FormatType = u16(*format),
                            .dev_addrs = u8(SMBBusAddrSE->value())};
    setText(entry.Designator, platform::trim(*designator));
    return request(Request::SmbWriteEntry, channel(), bytesOf(entry));
}

void BatteryPanel::showReply(const TUDPData &reply)
{
    const Result<QStringList> lines =
        m_replies.linesFor(reply, {SMBTestChanSE->value(), SMBStartAddrSE->value()});
    if (!lines)
        platform::notify({lines.error()});
    else if (!lines->isEmpty())
        ReadSMB3Memo->setPlainText(platform::timeText(QTime::currentTime()) + u'\n' + lines->join(u'\n'));
}

} // namespace nettest
