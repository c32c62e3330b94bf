#pragma once

#include "calibration/core/equipment/shunts.h"
#include "calibration/core/steps.h"
#include "calibration/core/tester/tester.h"
#include "metrology/meterlink.h"
#include "metrology/uncertainty.h"

namespace calibration {

// The laboratory meter that the settings name. Everything with a sequence adds its steps to it. A reading
// that never came, that is no number or beyond the meter's range is a failure, never a 0.
class Meter
{
public:
    enum class Quantity { Current, Voltage };

    Meter(const Settings &settings, const Tester &tester) : m_settings(settings), m_tester(tester) {}

    bool IsOpen() const { return m_link.isConnected(); }
    // What it is told to integrate over. Only a service installation may choose.
    QString NPLC() const { return hasNPLC() ? m_settings.meter.NPLC : "1"; }
    void close();
    // Nothing happens when it is open, unless forced. Gives up after ten failures, until close().
    void OpenMasterCommPort(Sequence &steps, bool ForceIt, Done done);
    // Whether it shows our text, and so takes commands.
    void ConnectToMeter(Sequence &steps, Done done);

    void SetMeter(Sequence &steps, Quantity quantity);
    void InitLabMeter(Sequence &steps, Quantity quantity);
    // The average of some readings, in the unit that was set. With a direction the sign is checked.
    void ReadLabMeter(Sequence &steps, std::optional<bool> charges, Take<Result<double>> take);
    void ReadFMeter(Sequence &steps, Take<Result<metrology::Statistics>> take); // for an ISO calibration
    // In amperes, without its sign: through the shunt, or directly when there is none. Asks for the
    // connection.
    void GetAutoMeterReading(Sequence &steps, bool charges, const std::optional<RunShunt> &shunt,
                             Take<Result<double>> take);

    // One plain reading of a function such as "VOLT:DC", whatever was set before.
    void measureOnce(Sequence &steps, const QString &function, Take<Result<double>> take);

    // Compensates its temperature, which takes it up to 13 s.
    void ACAL(Sequence &steps, Done done);
    // The operator is asked to do it where the meter can't, for as long as he may be asked.
    void SetMeterLocal(Sequence &steps, const std::function<bool()> &mayAsk);
    // For somebody who adjusts a reference and looks at its display.
    void showVoltage() { send("MEAS:VOLT:DC?"); }

private:
    struct Reading;

    MeterModel model() const { return m_settings.meter.model; }
    bool isSerial() const { return model() == MeterModel::HP34401A; }
    bool isKeysight() const { return model() == MeterModel::KS34465A || model() == MeterModel::KS34470A; }
    bool hasNPLC() const;
    int sampleCount() const;
    std::chrono::milliseconds measuringTime() const;

    void send(const QString &command);
    void send(Sequence &steps, const QString &command, std::chrono::milliseconds rest = {});
    void query(Sequence &steps, const QString &command, std::chrono::milliseconds wait, Take<QString> take);
    void measure(Sequence &steps, const std::shared_ptr<Reading> &reading);
    void recover(Sequence &steps, const std::shared_ptr<Reading> &reading);
    void reconnect(Sequence &steps, const std::shared_ptr<Reading> &reading);
    void checkPolarity(double value, bool charges);

    const Settings &m_settings;
    const Tester &m_tester;
    metrology::MeterLink m_link;
    Quantity m_quantity = Quantity::Voltage;
    platform::Question m_notice; // beside the run, which goes on
    int m_failures = 0;          // to open it
};

// Leaves out what is no number from 0 to 255.
QString NormalizeIPAddress(const QString &text);

// The part of a reading that the meter can tell apart; nothing for a model without a known one.
std::optional<double> MeterResFactor(MeterModel model, const QString &NPLC);

} // namespace calibration
