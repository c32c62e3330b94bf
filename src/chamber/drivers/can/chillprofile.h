#pragma once

#include "chamber/drivers/can/canbox.h"
#include "formats/canprofile.h"

namespace chamber {

// What a CAN profile says of the coolers on the bus. Their frames have fixed places: a status has both
// temperatures and the fault, a control frame the set point and whether the cooler may run.
class ChillProfile
{
public:
    enum Signal { Thermistor0, Thermistor1, Fault, SetPoint, Enable, SignalCount };

    struct Status {
        double thermistor0 = 0, thermistor1 = 0, fault = 0;
    };

    static Result<ChillProfile> load(const QString &path);
    static QByteArray standard(); // for an installation without any profile

    QStringList missingSignals() const;
    quint32 statusId() const; // of the first cooler's frames; 0 when the profile doesn't say
    quint32 controlId() const;

    Result<Status> decode(const CanBytes &data);
    Result<CanBytes> control(std::optional<float> celsius, bool enable);
    // The set point as it stands among a channel's CAN data: through the formula of the first temperature.
    Result<quint16> asStatus(float celsius);

    const std::vector<formats::TCANDataReq> &all() const { return m_profile.DataReq; }
    const formats::TCANDataReq *find(Signal signal) const;

private:
    Result<double> valueOf(Signal signal, const CanBytes &data);
    formats::TCANDataReq *toUse(Signal signal) { return const_cast<formats::TCANDataReq *>(find(signal)); }

    formats::CanProfile m_profile;
};

} // namespace chamber
