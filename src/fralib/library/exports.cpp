#include "fralib/library/exports.h"

#include "fralib/complex.h"
#include "fralib/link/inquiry.h"
#include "fralib/procedure.h"
#include "platform/files/file.h"
#include "platform/texts/text.h"

namespace fralib {
namespace {

constexpr int theUnit = 0;

struct Controller {
    std::mutex mutex; // the engine calls from its driver's thread, the front end closes from its own
    TSystemSettings settings;
    TUDPForm link{settings};
    records::TFRAStat status{};
};

Controller &controller()
{
    static Controller one;
    return one;
}

template<typename Use>
auto locked(Use use)
{
    const std::scoped_lock lock(controller().mutex);
    return use(controller());
}

} // namespace

qint32 FRAdllVersion()
{
    return interfaceVersion;
}

qint32 FRAcmdVersion()
{
    return locked([](Controller &unit) { return unit.link.TrevikCMDVersion(theUnit); });
}

qint32 FRAcexpVersion()
{
    return locked([](Controller &unit) { return unit.link.CEXPVersion(theUnit); });
}

void InitFRA(const quint32 *IP, const quint16 *Port, const quint16 *Count, const char *Name,
             const char *BasePath)
{
    locked([&](Controller &unit) {
        unit.settings = {.TrevikPath = platform::fromAnsi(Name)};
        unit.settings.setSystemPath(platform::fromAnsi(BasePath));
        unit.settings.FRA = {{.IPaddress = platform::addressText(*IP), .Port = *Port, .MUXChans = *Count}};
        if (!unit.link.InitUDP())
            return; // the pings say that there is no answer until one can open it
        unit.link.ResetFRACMD(theUnit, ResetLevel::Stop);
        if (unit.link.CheckActivity(theUnit) == Reply::Done)
            unit.link.ResetFRACMD(theUnit, ResetLevel::CheckPrograms);
    });
}

void CloseFRA()
{
    controller().link.interrupt();
    locked([](Controller &unit) { unit.link.close(); });
}

qint32 PingFRA()
{
    return locked([](Controller &unit) { return qint32(inquire(unit.link, theUnit, unit.status)); });
}

void GetFRAStat(records::TFRAStat *Dest)
{
    *Dest = locked([](Controller &unit) { return unit.status; });
}

qint32 FRASetMux(const quint16 *MuxChan)
{
    formats::FraLoadBlock block = blockOfZeros;
    block.MuxChannel = *MuxChan;
    return locked([&](Controller &unit) {
        unit.link.LoadTest(theUnit, block);
        return qint32(unit.link.SampleChannelVoltage(theUnit));
    });
}

qint32 FRALoadTest(const quint16 *MuxChan, const char *FileName)
{
    const auto file = platform::File::open(platform::fromAnsi(FileName), platform::File::Mode::Read);
    if (!file)
        return missingFile;
    auto block = loadBlockOf(file->readAt(0, sizeof(formats::InHouseFraFile)).value_or(QByteArray()));
    if (!block)
        return wrongKindOfFile;
    block->MuxChannel = *MuxChan;
    return locked([&](Controller &unit) {
        unit.status.CommandedAmp = block->Amplitude;
        return qint32(unit.link.LoadTest(theUnit, *block));
    });
}

qint32 FRAStartTest()
{
    return locked([](Controller &unit) { return qint32(unit.link.StartTest(theUnit)); });
}

qint32 ResetFRA()
{
    return locked([](Controller &unit) { return unit.link.ResetFRACMD(theUnit, ResetLevel::Stop); });
}

float ComplexMag(const float *X, const float *Y)
{
    return float(ComplexMag(*X, *Y));
}

float ComplexPhase(const float *X, const float *Y)
{
    return float(ComplexPhase(*X, *Y));
}

} // namespace fralib
