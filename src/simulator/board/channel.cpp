#include "simulator/board/channel.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using records::chInfoType;
using records::dlERParam;

// A channel's memory
constexpr int memorySize = 0x10000;
constexpr int statusPointAddress = 8; // what is written here becomes the channel's status
constexpr int statusAreaAddress = 18; // where the status can be read
constexpr int stepTableAddress = 1024;
constexpr int endAreaAddress = 3072;
constexpr int perRangeBlockSize = 64;
constexpr int maxSteps = 128;
constexpr int maxConditions = 16;

// The type word of a step
constexpr quint16 kindMask = 0x00FF;
constexpr quint16 endKind = 7;
constexpr quint16 autoRangeBit = 0x1000;
constexpr quint16 keepCountersBit = 0x4000;
constexpr quint16 keepStepTimeBit = 0x8000;

enum ConditionType : quint8 {
    StepTime = 1,
    TestTime = 2,
    Current = 4,
    Voltage = 5,
    NoReport = 20,
    AutoRangeCurrent = 38
};
enum Operator : quint8 { Equal = 1, AtLeast = 2, AtMost = 3 };

constexpr double fullCode = 65535;
constexpr quint32 noLimit = 0xFFFFFFFF;
constexpr std::size_t pointBufferSize = 4096;

bool isTime(quint8 type)
{
    return type == StepTime || type == TestTime;
}

bool isKnown(const dlERParam &condition)
{
    const quint8 type = condition.SType;
    return (isTime(type) || type == Current || type == Voltage || type == NoReport
            || type == AutoRangeCurrent)
           && condition.Oper >= Equal && condition.Oper <= AtMost;
}

// Codes of 16 bits come sign-extended.
qint64 thresholdOf(const dlERParam &condition)
{
    return condition.SType == Current || condition.SType == Voltage ? quint16(condition.Value)
                                                                    : condition.Value;
}

quint16 codeOf(double fraction)
{
    return fraction > 0 ? quint16(std::nearbyint(std::min(fraction, 1.0) * fullCode)) : 0;
}

} // namespace

Channel::Channel(const Hardware &hardware, quint8 key)
    : m_hardware(hardware), m_key(key), m_memory(memorySize, 0)
{
    terminate();
}

void Channel::write(int address, QByteArrayView bytes)
{
    std::copy_n(bytes.begin(), std::min<qsizetype>(bytes.size(), memorySize - address),
                m_memory.begin() + address);
    if (address == statusPointAddress && !isRunning()) {
        m_status = platform::valueAt<chInfoType>(m_memory, address);
        m_status.Chan = m_key;
        // A block that was taken from a running channel doesn't start this one.
        m_ends.clear();
        if (isRunning())
            m_status.RF1 = Suspended;
    }
}

QByteArray Channel::read(int address, int count) const
{
    QByteArray memory = m_memory;
    memory.replace(statusAreaAddress, sizeof m_status, platform::bytesOf(m_status));
    return memory.mid(address, count).leftJustified(count, 0);
}

void Channel::start()
{
    if (!isRunning() && mode() != Complete && loadStep())
        record(StepBegun);
}

void Channel::stop(Mode mode, quint8 code)
{
    if (!isRunning())
        return;
    m_status.RF1 = mode;
    regulate();
    record(code);
}

void Channel::terminate()
{
    m_status = {.Chan = m_key};
    m_points.clear();
    regulate();
}

void Channel::tick()
{
    if (!isRunning())
        return regulate();

    count();
    regulate();
    const auto end = std::ranges::find_if(m_ends, [this](const dlERParam &each) { return isMet(each); });
    if (end != m_ends.end()) {
        record(EndedByType + (end->SType == AutoRangeCurrent ? quint8(Current) : end->SType));
        enterStep(end->SGoto ? end->SGoto - 1 : m_status.Step + 1);
    } else if (std::ranges::any_of(m_reports, [this](const dlERParam &each) { return isDue(each); })) {
        record(Report);
    }
    if (m_points.size() >= pointBufferSize)
        stop(Problem, BufferFull);
}

std::optional<chInfoType> Channel::takeDataPoint()
{
    if (m_points.empty())
        return std::nullopt;
    const chInfoType point = m_points.front();
    m_points.pop_front();
    return point;
}

void Channel::enterStep(int index)
{
    m_status.Step = quint8(index);
    if (!loadStep())
        return;
    if (!(m_step.SType & keepStepTimeBit))
        m_status.step_time = 0;
    if (!(m_step.SType & keepCountersBit)) {
        m_status.amp_ticks = 0;
        m_status.watt_ticks = 0;
        m_status.EXT_WATT_TICKS = 0;
    }
    record(StepBegun);
}

// False when the channel doesn't run afterwards; the data point that says why is then recorded.
bool Channel::loadStep()
{
    m_step =
        platform::valueAt<records::dlAlgParam>(m_memory, stepTableAddress + m_status.Step * sizeof m_step);
    const quint16 kind = m_status.Step < maxSteps ? m_step.SType & kindMask : endKind;

    int address = endAreaAddress + m_step.EndPtr;
    if (kind != Rest && (m_step.SType & autoRangeBit))
        address += perRangeBlockSize; // the simulator stays in range 4, whose codes the step itself has
    m_status.MRBstate = platform::valueAt<dlERParam>(m_memory, address).Range;
    for (auto *list : {&m_ends, &m_reports}) {
        list->clear();
        for (bool more = true; more; address += sizeof(dlERParam)) {
            const auto condition = platform::valueAt<dlERParam>(m_memory, address);
            more = condition.SType != 0 && list->size() < maxConditions;
            if (more)
                list->push_back(condition);
        }
    }

    const bool runs = (kind == Charge || kind == Discharge || kind == Rest)
                      && std::ranges::all_of(m_ends, isKnown) && std::ranges::all_of(m_reports, isKnown);
    m_status.RF1 = runs ? Mode(kind) : kind == endKind ? Complete : Problem;
    regulate();
    if (!runs)
        record(kind == endKind ? Finished : NotSimulated);
    return runs;
}

// The largest current that keeps every limit of the step.
void Channel::regulate()
{
    const double span = m_hardware.maxVoltage - m_hardware.minVoltage;
    m_amperes = 0;
    if (mode() == Charge || mode() == Discharge) {
        const double direction = mode() == Charge ? 1 : -1;
        const double open = cell.openVoltage();
        const double voltageLimit = m_hardware.minVoltage + m_step.VLim / fullCode * span;
        double amperes = std::min(m_step.ILim / fullCode * fullScale(),
                                  direction * (voltageLimit - open) / cell.resistance);
        if (m_step.PLim != noLimit) {
            const double watts = double(m_step.PLim) / noLimit * fullScale() * span;
            const double root =
                std::sqrt(std::max(0.0, open * open + direction * 4 * cell.resistance * watts));
            amperes = std::min(amperes, direction * (root - open) / (2 * cell.resistance));
        }
        if (m_step.RLim != noLimit) {
            const double siemens = m_step.RLim / 65536.0 * fullScale() / span;
            amperes =
                std::min(amperes, open * siemens / std::max(1e-6, 1 - direction * siemens * cell.resistance));
        }
        m_amperes = direction * std::max(amperes, 0.0);
    }
    m_status.current = codeOf(std::abs(m_amperes) / fullScale());
    m_status.voltage = codeOf((cell.voltageAt(m_amperes) - m_hardware.minVoltage) / span);
}

// Charge and energy are counted in codes of range 1, whatever the range.
void Channel::count()
{
    cell.pass(m_amperes, m_hardware.tickSeconds);
    ++m_status.test_time;
    ++m_status.step_time;

    const auto current = quint64(measured(m_status, AutoRangeCurrent));
    const quint64 energy = current * quint64(std::max(0, m_status.voltage - quint16(m_calibration.V_Zero)));
    m_status.amp_ticks = qint64(quint64(m_status.amp_ticks) + current);
    m_status.watt_ticks += energy;
    m_status.EXT_WATT_TICKS += m_status.watt_ticks < energy;
}

// The full scale of the present range in units of that of range 1.
double Channel::rangeGain() const
{
    if (!m_hardware.fourRanges)
        return 1;
    constexpr int firstRatio = offsetof(records::MCalsParam, Ratio_Int);
    const int offset = firstRatio + 4 * (4 - records::currentRangeOf(m_status.MRBstate));
    const QByteArrayView words = platform::bytesOf(m_calibration.cal);
    return std::max(1.0, platform::valueAt<quint16>(words, offset)
                             + platform::valueAt<quint16>(words, offset + 2) / fullCode);
}

double Channel::fullScale() const
{
    if (!m_hardware.fourRanges)
        return m_hardware.fullCurrent;
    const double range4 =
        std::max(1.0, m_calibration.cal.Ratio_Int + m_calibration.cal.Ratio_Frac / fullCode);
    return m_hardware.fullCurrent * rangeGain() / range4;
}

qint64 Channel::measured(const chInfoType &status, quint8 type) const
{
    switch (type) {
    case StepTime:
        return qint64(status.step_time);
    case TestTime:
        return qint64(status.test_time);
    case Current:
        return status.current;
    case AutoRangeCurrent:
        return std::llround(status.current * rangeGain());
    case Voltage:
        return status.voltage;
    default:
        return 0;
    }
}

bool Channel::isMet(const dlERParam &end) const
{
    const qint64 value = measured(m_status, end.SType);
    if (end.Oper == AtMost)
        return value <= thresholdOf(end);
    return end.Oper == AtLeast || isTime(end.SType) ? value >= thresholdOf(end) : value == thresholdOf(end);
}

bool Channel::isDue(const dlERParam &report) const
{
    const qint64 now = measured(m_status, report.SType);
    const qint64 then = measured(m_lastPoint, report.SType);
    const quint64 change = quint64(std::max(now, then)) - quint64(std::min(now, then));
    return report.SType != NoReport && change >= quint64(thresholdOf(report));
}

void Channel::record(quint8 code)
{
    m_status.RF2 = code;
    m_status.Rec_Number = qint32(quint32(m_status.Rec_Number) + 1);
    m_status.Last_DP_Current = m_status.current;
    m_points.push_back(m_lastPoint = m_status);
}

} // namespace simulator
