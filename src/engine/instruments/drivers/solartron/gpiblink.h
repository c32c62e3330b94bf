#pragma once

#include "engine/instruments/drivers/solartron/tcpline.h"

#include <complex>

namespace engine::instruments {

// The instruments on a GPIB bus, through a converter on the network. Commands go to the one that was
// addressed last. Answers come trimmed, and are empty when there was none.
class GpibLink
{
public:
    static constexpr quint16 converterPort = 1234;
    static constexpr std::chrono::milliseconds usualPause{12}, usualTimeOut{1000};

    explicit GpibLink(SweepThread &thread) : m_thread(thread), m_line(thread) {}

    bool open(quint32 address);
    void close() { m_line.close(); }
    bool isInUse() const { return m_line.isInUse(); }
    bool isBroken() const { return m_line.isBroken(); }
    bool reopenIfBroken(); // whether it did

    void Set1260() { SendCMD("++addr 2", {}); }
    void Set1287() { SendCMD("++addr 4", {}); }
    bool SendCMD(const QString &CMD, std::chrono::milliseconds Delay = usualPause);
    void sendAll(const QStringList &commands, std::chrono::milliseconds Delay = usualPause);

    QString ReadCMD(const QString &CMD, std::chrono::milliseconds TimeOut = usualTimeOut);
    // Whether the converter answers now, and so has taken the commands before.
    bool askWhetherHeard();
    // The result of a measurement, if one is ready now.
    std::optional<QString> PollData();
    // Reads without asking whether there is anything.
    QString ReadAnalyzer();

private:
    void setUpConverter();
    bool request(const QString &CMD, std::chrono::milliseconds Delay);
    bool hasAnswerBegun() const;
    std::optional<QString> answer(std::chrono::milliseconds timeOut);

    SweepThread &m_thread;
    TcpLine m_line;
    bool m_isOverdue = false; // the last answer, which may yet come
};

QString levelText(double value);     // "1.0000E-02"
QString frequencyText(double hertz); // "1.0000000E+03"
// The second and third of a result's fields; nothing unless the first is this frequency.
std::optional<std::complex<double>> readingIn(const QString &result, double hertz);

} // namespace engine::instruments
