/*
 * Gives the tests a simulated controller, a record of what it was asked, and a way to set its next
 * answers. Access to the controller's state goes through with(), which the other helpers use too.
 */
#pragma once

#include "platform/bytes.h"
#include "simulator/fra/controller.h"
#include "testing/support.h"

namespace test {

using simulator::FraController;

// The same address as in the tests' settings, where it is written with dots; both must change
// together.
inline constexpr quint32 fraAddress = 0xC0A87FF1;

template<typename T>
void put(QByteArray &bytes, qsizetype offset, T value)
{
    bytes.replace(offset, sizeof value, platform::bytesOf(value));
}

// 10 mV at 1000, 100, 10 and 1 Hz.
inline QByteArray fraProcedure(qsizetype size = 523)
{
    QByteArray bytes(size, '\0');
    put(bytes, 0, std::array<quint16, 3>{1, 0, 2});
    // Three floats fill bytes 287 to 298, and the steps per decade follow at 299. The type of each
    // value decides how many bytes it takes.
    put(bytes, 287, std::array{0.01f, 1000.f, 1.f});
    put(bytes, 299, 1);
    put(bytes, 307, 3);
    return bytes;
}

struct FraRig : testing::Test {
    // "2008/6 100/2": what the controller was asked since the last call.
    QString heard()
    {
        QStringList codes;
        for (const auto &request : with([](FraController &fra) { return std::exchange(fra.requests, {}); }))
            codes << QString("%1/%2").arg(request.type).arg(request.subType);
        return codes.join(' ');
    }
    QByteArray dataOfRequest(int fromEnd = 1)
    {
        // 1 means the latest request. There must have been that many since heard() last emptied
        // the list.
        return with([&](FraController &fra) { return fra.requests.at(fra.requests.size() - fromEnd).data; });
    }
    void willAnswer(const FraController::Message &message)
    {
        with([&](FraController &fra) { fra.nextAnswers.push_back(message); });
    }
    template<typename Use>
    std::invoke_result_t<Use, FraController &> with(Use use)
    {
        return controller->with(use);
    }

    std::unique_ptr<simulator::SimulatedFraController> controller =
        must(simulator::SimulatedFraController::start(fraAddress));
};

} // namespace test
