#pragma once

#include "testing/bench/remoteclient.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace test {

// Writes and reads with Qt's JSON, which the server doesn't use.
class JsonClient : public RemoteClient
{
public:
    JsonClient() : RemoteClient(Json) {}

    // Valid params for every request, less than a call's 1024 bytes for each group.
    static QJsonObject validParams(int group)
    {
        const char *text = "{}";
        if (group == 6) {
            text =
                R"({"Chans":[],"TestName":"Cell","ProcName":"Long","Comment":"By wire","CANprof":"","Crate":1,
                "ChamberNum":0,"StartCycle":0,"TotCycles":0,"Mass":2.5,"VGain":0,"AbsTRepAlign":0,"ParallelR":0,
                "VDivHiR":0,"VDivLoR":0,"CANpos":-1,"Current":1,"Voltage":-1,"Power":-1,"Resistance":0,
                "CurrentRange":4,"ChMode":"c","DataTime":1,"DataV":0,"DataI":0,"VarNum":3,"Value":0.5,
                "VSafeMax":4.25,"VSafeMin":1,"ISafeChg":2,"ISafeDis":3,"PBatSafeChg":4,"PBatSafeDis":5,"Options":0,
                "ArchivedTestName":"","RemoveLastDataRecords":0,"TestStep":0,"Cycle":-1,"RemainingLoop1":-1,
                "RemainingLoop2":-1,"RemainingLoop3":-1,"RemainingLoop4":-1,"TestTime":-1,"StepTime":-1,
                "Capacity":-1,"Energy":-1,"IChgLimit":1,"IDisLimit":1,"VChgLimit":1,"VDisLimit":1,"PChgLimit":1,
                "PDisLimit":1,"IThreshold":1,"VThreshold":1,"PThreshold":1})";
        } else if (group == 7) {
            text =
                R"({"SMBRegAddr":9,"Data":[120,121],"RegAddr":9,"BusAddr":22,"StartDataAddr":9,"EndDataAddr":9,
                "NumOfBytes":2,"BusType":1,"I2COption":0,"CheckSum":0,"DeviceAddr":22,"ClockFreqDivisor":300,
                "BusLogicV":3.3,"AccessDelay":7,"Index":0,"reg_addrs":9,"Len":2,"data_type":2,"ErrorVal":65535,
                "Designator":" Volts ","FormatType":2})";
        } else if (group != 3 && group != 4) {
            text = R"({"ProcName":"Long","TestName":"Cell","FileType":3,"Command":1,"GlobFlags":"0x1F"})";
        }
        return QJsonDocument::fromJson(text).object();
    }

    // `changes` replace the valid params; a null takes one away.
    static QByteArray callText(int group, int number, int channel = 0, const QJsonObject &changes = {})
    {
        QJsonObject params = validParams(group);
        for (const QString &key : changes.keys())
            params.insert(key, changes[key].isNull() ? QJsonValue::Undefined : changes[key]);
        params["FClass"] = group, params["FNum"] = number, params["Chan"] = channel;
        const QJsonObject call{{"jsonrpc", "2.0"}, {"method", "TvkNet"}, {"params", params}, {"id", 7}};
        return QJsonDocument(call).toJson(QJsonDocument::Compact);
    }

    // The result, or the error.
    QJsonObject call(int group, int number, int channel = 0, const QJsonObject &changes = {})
    {
        QByteArray text = exchange(callText(group, number, channel, changes));
        for (QByteArray more = text; !more.isEmpty() && !text.endsWith("\r\n");)
            text += more = receive();
        const QJsonObject reply = QJsonDocument::fromJson(text).object();
        EXPECT_EQ(reply["id"].toInt(), 7) << text.data();
        return reply[reply.contains("error") ? "error" : "result"].toObject();
    }

    // "Result", or the error's message.
    QString outcome(int group, int number, int channel = 0, const QJsonObject &changes = {})
    {
        const QJsonObject reply = call(group, number, channel, changes);
        return reply[reply.contains("message") ? "message" : "Result"].toString();
    }

    bool logIn(const QString &user, const QString &password = "secret")
    {
        return outcome(8, 1, 0, {{"UserID", user}, {"Password", password}}) == "PASSED";
    }
};

inline QByteArray compact(const QJsonValue &value)
{
    const QByteArray text = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
    return text.sliced(1, text.size() - 2);
}

} // namespace test
