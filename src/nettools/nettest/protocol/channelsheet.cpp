#include "nettools/nettest/protocol/channelsheet.h"

#include "platform/texts/numbers.h"
#include "records/remote/system.h"

namespace nettest {
namespace {

using namespace records::remote;
using platform::formatMask;

QStringList numbers(int first, int second, int third)
{
    return {QString::number(first), QString::number(second), QString::number(third)};
}

QStringList flagTexts(TChannelStatus01 entry)
{
    return numbers(entry.RF1, entry.RF2, entry.Stat);
}

QStringList threeDecimals(float value)
{
    return {formatMask(u"0.000", value)};
}

QStringList fiveDecimals(float value)
{
    return {formatMask(u"0.00000", value)};
}

QStringList stepTexts(TAsFunctionStatus entry)
{
    return QStringList(ChannelSheet::Details - ChannelSheet::RF1, QString())
           + numbers(entry.StepNo, entry.StepType, entry.Option);
}

QStringList bulkTexts(TBulkInfo entry)
{
    QStringList texts = numbers(entry.RF1, entry.RF2, entry.Stat);
    texts << formatMask(u"0.000##", entry.Voltage) << formatMask(u"0.000#E+0", entry.Current)
          << formatMask(u"0.000", entry.TestTime) << formatMask(u"0.000##", entry.Aux0);
    for (int index = 0; index < variableCount; ++index)
        texts << formatMask(u"0.0####", entry.VARs[index]);
    return texts;
}

QStringList bulkTitles()
{
    QStringList titles{"RF1", "RF2", "Stat", "Voltage", "Current(A)", "Test Time(s)", "Aux[0]"};
    for (int number = 1; number <= variableCount; ++number)
        titles << QString("VAR%1").arg(number);
    return titles;
}

} // namespace

template<typename Entry>
void ChannelSheet::fill(const TUDPData &reply, Column first, const QStringList &titles,
                        QStringList (*textsOf)(Entry))
{
    m_rows = std::min<int>(reply.Len, payloadSize / sizeof(Entry));
    m_columns = std::max(m_columns, first + int(titles.size()));
    std::ranges::copy(titles, m_titles.begin() + first);
    for (int index = 0; index < m_rows; ++index)
        std::ranges::copy(textsOf(reply.get<Entry>(index * sizeof(Entry))),
                          m_cells[reply.Chan + index].begin() + first);
}

bool ChannelSheet::take(const TUDPData &reply)
{
    switch (reply.request()) {
    case Request::SystemInfo:
        m_rows = reply.get<TSystemInfo>().TestChannels;
        return true;
    case Request::StatusFlags:
        fill(reply, RF1, {"RF1", "RF2", "Stat"}, flagTexts);
        return true;
    case Request::Voltages:
        fill(reply, Voltage, {"Voltage"}, threeDecimals);
        return true;
    case Request::Currents:
        fill(reply, Current, {"Current"}, fiveDecimals);
        return true;
    case Request::TestTimes:
        fill(reply, TestTime, {"Test Time"}, threeDecimals);
        return true;
    case Request::StepInfo:
        fill(reply, RF1,
             {"RF1", "RF2", "Stat", "Voltage", "Current", "Test Time", "Step No.", "Step Type", "Option"},
             stepTexts);
        return true;
    case Request::BulkStatus:
        fill(reply, RF1, bulkTitles(), bulkTexts);
        return true;
    default:
        return false;
    }
}

QString ChannelSheet::cell(int row, int column) const
{
    if (column == Chan)
        return QString::number(row + 1);
    const auto found = m_cells.find(row);
    return found == m_cells.end() ? QString() : found->second[column];
}

} // namespace nettest
