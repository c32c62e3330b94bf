/*
 * Answers a JSON-RPC call with the call itself, its parameters amended. receive() checks the
 * method and lets the device obey, which switches the wiring it shares with the other equipment.
 */
#include "simulator/calibrators/modularcalibrator.h"

#include <QJsonDocument>

namespace simulator {

QByteArray JsonPeer::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QJsonObject call = QJsonDocument::fromJson(bytes.toByteArray()).object();
    QJsonObject parameters = call["params"].toObject();
    if (call["jsonrpc"] != "2.0" || call["method"] != m_method || parameters.isEmpty())
        return {};
    // With another status nothing is switched, and the parameters go back as they came, plus that
    // status.
    if (status == "OK")
        obey(parameters);
    parameters["status"] = status;
    call["params"] = parameters;
    return QJsonDocument(call).toJson(QJsonDocument::Compact);
}

void VoltageSource::obey(QJsonObject &parameters)
{
    volts = parameters["Vset"].toDouble();
    if (volts == 0)
        m_wiring.disconnect();
    else
        m_wiring.connectSource(volts);
    // The answer lies 1% above what is applied: a Vset of 2 reads back as 2.02.
    constexpr double readBack = 1.01;
    parameters["Vset"] = volts * readBack;
}

void ModularCalibrator::obey(QJsonObject &parameters)
{
    constexpr int module = 4;
    // A missing relay number becomes -1 and picks no shunt; 0 would pick the first.
    const int function = parameters["FClass"].toInt(), relay = parameters["FNum"].toInt(-1);
    commands.emplace_back(function, relay);
    if (function == module && relay >= 0 && std::size_t(relay) < shunts.size())
        m_wiring.connectShunt(shunts[std::size_t(relay)]);
}

} // namespace simulator
