#include "chamber/drivers/mainlink/mainlinkdriver.h"

// Chambers that differ in little more than their registers: types 29, 37 and 39.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

struct Value {
    quint16 setRegister = 0;
    double setScale = 10;
    quint16 readRegister = 0;
    double readScale = 10;
    quint16 registersRead = 1; // of which the first one counts
};

enum class Start { None, ByMode, ByCoil };

struct Protocol {
    Value celsius, humidity;
    int unitOfFirst = 1; // the address of chamber 1
    Start start = Start::None;
};

constexpr Protocol type29{.celsius = {.setRegister = 60, .readRegister = 61},
                          .humidity = {.setRegister = 72, .readRegister = 73},
                          .start = Start::ByMode};
constexpr Protocol type37{.celsius = {.setRegister = 36, .readRegister = 35},
                          .humidity = {.setRegister = 41, .readRegister = 40, .registersRead = 2}};
// It is told tenths of a degree and reports hundredths; with the humidity it is the other way round.
constexpr Protocol type39{.celsius = {.setRegister = 38, .readRegister = 0, .readScale = 100},
                          .humidity = {.setRegister = 39, .setScale = 100, .readRegister = 3},
                          .unitOfFirst = 0,
                          .start = Start::ByCoil};

class RegisterType final : public RtuDriver
{
public:
    RegisterType(const Setup &setup, const Manners &manners, const Protocol &protocol)
        : RtuDriver(setup, manners), m_protocol(protocol)
    {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    quint8 unitOf(int chamber) const { return quint8(chamber - 1 + m_protocol.unitOfFirst); }
    Result<float> get(int chamber, const Value &value);
    Result<void> write(int chamber, const Value &value, const std::optional<float> &wanted);
    Result<void> writeWithMode(int chamber, const Value &value, const std::optional<float> &wanted,
                               quint16 modeBits);
    void startByCoil(int chamber);

    const Protocol &m_protocol;
};

Result<float> RegisterType::get(int chamber, const Value &value)
{
    return readRegisters(chamber, unitOf(chamber), value.readRegister, value.registersRead)
        .map([&](const QByteArray &data) {
            return float(qint16(registerAt(data, 0).value_or(0)) / value.readScale);
        });
}

Result<Reading> RegisterType::read(int chamber)
{
    return get(chamber, m_protocol.celsius).and_then([&](float celsius) {
        return get(chamber, m_protocol.humidity).map([&](float humidity) {
            return Reading{.celsius = celsius, .humidity = humidity};
        });
    });
}

Result<void> RegisterType::write(int chamber, const Value &value, const std::optional<float> &wanted)
{
    if (!wanted)
        return {};
    return scaled(*wanted, value.setScale).and_then([&](quint16 steps) {
        return RtuDriver::write(chamber, unitOf(chamber), writeFunction, value.setRegister, steps);
    });
}

// The chamber is switched on only with the value that it is to keep.
Result<void> RegisterType::writeWithMode(int chamber, const Value &value, const std::optional<float> &wanted,
                                         quint16 modeBits)
{
    constexpr quint16 modeRegister = 22;
    const auto mode = readRegister(chamber, unitOf(chamber), modeRegister);
    return write(chamber, value, wanted).and_then([&]() -> Result<void> {
        if (!mode || (*mode & modeBits) == modeBits)
            return {};
        return RtuDriver::write(chamber, unitOf(chamber), writeFunction, modeRegister,
                                quint16(*mode | modeBits));
    });
}

void RegisterType::startByCoil(int chamber)
{
    constexpr quint16 stateRegister = 23, runCoil = 0;
    const auto state = readRegister(chamber, unitOf(chamber), stateRegister);
    if (state && quint8(*state) == 0)
        RtuDriver::write(chamber, unitOf(chamber), coilFunction, runCoil, coilOn);
}

Result<void> RegisterType::set(int chamber, const SetPoint &wanted)
{
    constexpr quint16 controlsTemperature = 1, controlsHumidity = 2;
    if (m_protocol.start == Start::ByMode) {
        return writeWithMode(chamber, m_protocol.celsius, wanted.celsius, controlsTemperature)
            .and_then([&]() -> Result<void> {
                if (!wanted.humidity)
                    return {};
                return writeWithMode(chamber, m_protocol.humidity, wanted.humidity,
                                     controlsTemperature | controlsHumidity);
            });
    }
    if (m_protocol.start == Start::ByCoil)
        startByCoil(chamber);
    return write(chamber, m_protocol.celsius, wanted.celsius).and_then([&] {
        return write(chamber, m_protocol.humidity, wanted.humidity);
    });
}

} // namespace

std::unique_ptr<Driver> makeType29(const Setup &setup)
{
    const Driver::Manners manners{.mainLink = {.knowsComPortAsAddress = true}};
    return std::make_unique<RegisterType>(setup, manners, type29);
}

std::unique_ptr<Driver> makeType37(const Setup &setup)
{
    return std::make_unique<RegisterType>(setup, Driver::Manners{}, type37);
}

std::unique_ptr<Driver> makeType39(const Setup &setup)
{
    const Driver::Manners manners{.mainLink = {.knowsComPortAsAddress = true}};
    return std::make_unique<RegisterType>(setup, manners, type39);
}

} // namespace chamber
