/*
 * Answers a line protocol and takes the points of a sweep while it is being polled. receive()
 * gives one reply line for each line that m_lines yields; answer() serves the polling words itself
 * and passes the others to control(). "Sweep" has to come before "Start", which fails without
 * frequencies. After that each "State" lets measure() add points, which "Count" and "Point" then
 * read.
 */
#include "simulator/potentiostat/potentiostat.h"

namespace simulator {
namespace {

constexpr qsizetype mostRequestsKept = 10'000;
enum SweepField { FirstFrequency, LastFrequency, Amplitude, Spacing, StepsPerDecade };

} // namespace

QByteArray Potentiostat::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QByteArray replies;
    for (const QByteArray &line : m_lines.add(bytes))
        replies += answer(line) + '\n';
    return replies;
}

QByteArray Potentiostat::answer(const QByteArray &request)
{
    // Refusals come first, so a refused request does not reach control() and is not kept in
    // requests.
    for (auto &[beginning, count] : errors) {
        if (request.startsWith(beginning) && useUp(count))
            return "!The instrument has refused " + request + '.';
    }
    const QByteArray word = request.split(' ').first(), text = request.mid(word.size() + 1);
    if (word == "State") {
        // Measuring before answering lets the poll that takes the last point already report
        // Finished.
        for (std::size_t count = 0; count < pointsAtOnce; ++count)
            measure();
        return QByteArray::number(state);
    }
    if (word == "Count")
        return QByteArray::number(m_points.size());
    if (word == "Point")
        return m_points.value(text.toInt(), "!There is no such point.");
    if (word == "Status")
        return {};
    if (requests.size() == mostRequestsKept)
        requests.removeFirst();
    requests << request;
    return control(word, text);
}

QByteArray Potentiostat::control(const QByteArray &word, const QByteArray &text)
{
    if (word == "Id")
        return QByteArray::number(id);
    if (word == "Model")
        return QByteArray::number(isParStat4000);
    if (word == "Booster")
        return QByteArray::number(hasBooster);
    if (word == "Sweep") {
        const auto field = [fields = text.split(',')](SweepField index) {
            return fields.value(index).toDouble();
        };
        m_frequencies = sweepFrequencies(field(FirstFrequency), field(LastFrequency), field(StepsPerDecade));
        m_amplitude = field(Amplitude);
        return QByteArray::number(!m_frequencies.empty());
    }
    if (word == "Start") {
        // The old points go even if the start then fails.
        m_points.clear();
        state = m_frequencies.empty() ? Failed : Running;
        return QByteArray::number(state == Running);
    }
    if (word == "Stop")
        state = Idle;
    else if (word == "Clear")
        m_frequencies.clear();
    return "1";
}

void Potentiostat::measure()
{
    const std::size_t index = m_points.size();
    // At pointsAllowed the state stays Running: with 3 allowed, a fourth call adds nothing.
    if (state != Running || index >= pointsAllowed)
        return;
    const std::optional<CellImpedance> cell = m_cell();
    // The index can pass the end when "Clear" arrives during a run.
    if (!cell || index >= m_frequencies.size()) {
        state = Failed;
        return;
    }
    const std::complex ohms = cell->at(m_frequencies[index]);
    QByteArrayList values;
    // The order is that of Value. Without acAmperes the current follows from Ohm's law: 0.01 V
    // over 0.02 ohms gives 0.5 A.
    for (const double value :
         {double(index + 1), cell->voltage, 0.0, range, m_frequencies[index], ohms.real(), ohms.imag(),
          m_amplitude, acAmperes.value_or(m_amplitude / std::abs(ohms))})
        values << QByteArray::number(value, 'g', 15);
    m_points << values.join(',');
    if (index + 1 == m_frequencies.size())
        state = Finished;
}

} // namespace simulator
