#include "editors/canprofile/core/profilecheck.h"

#include "formats/expression/items.h"
#include "formats/formula.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QHash>
#include <QRandomGenerator>

namespace canedit {
namespace {

QString nameOf(const SignalRow &row)
{
    return platform::trim(row[Signal]).toUpper();
}

// Of each row, the next one below with the same name.
std::vector<std::optional<size_t>> nextNamesakes(const SignalRows &rows, size_t count)
{
    std::vector<std::optional<size_t>> next(count);
    QHash<QString, size_t> lowest;
    for (size_t row = count; row-- > 0;) {
        const QString name = nameOf(rows[row]);
        if (const auto found = lowest.constFind(name); found != lowest.cend())
            next[row] = *found;
        lowest[name] = row;
    }
    return next;
}

std::optional<Fault> misplaced(const SignalRow &signal, size_t row)
{
    struct Place {
        Column column;
        const char *name;
        int largest;
    };
    // A big-endian signal of a few bits can begin behind the last byte, and an imported one can have 64 bits.
    for (const Place &place :
         {Place{ByteNum, "ByteNum", 8}, Place{Bits, "Bits", 64}, Place{Bit0, "Bit0", 63}}) {
        const std::optional<qint32> value = platform::parseInt(signal[place.column]);
        if (!value && place.column == Bits)
            continue; // the formula's check tells it
        if (!value || *value < 0 || *value > place.largest)
            return Fault{row, place.column,
                         QString("%1 of the signal \"%2\" must be a whole number from 0 to %3.")
                             .arg(place.name, platform::trim(signal[Signal]))
                             .arg(place.largest)};
    }
    return std::nullopt;
}

std::optional<Fault> unwritable(const SignalRow &signal, size_t row)
{
    const auto cell = std::ranges::find_if_not(signal, platform::canStore);
    if (cell == signal.end())
        return std::nullopt;
    return Fault{
        row, Column(cell - signal.begin()),
        QString("\"%1\" has a letter that no profile can hold. Write it in another way.").arg(*cell)};
}

// The raw value at which the formula fails.
std::optional<double> failingValue(const SignalRow &signal)
{
    const std::optional<qint32> bits = platform::parseInt(signal[Bits]);
    if (!bits)
        return 0;
    const QString text = platform::trim(signal[Calculate]);
    if (text.toUpper() == u"X")
        return std::nullopt;
    constexpr int mostTrials = 1000;
    const double values = std::exp2(*bits);
    const bool isTriedWhole = values < mostTrials;
    formats::Formula formula(text);
    for (int trial = 0; trial < (isTriedWhole ? int(values) : mostTrials); ++trial) {
        const double X =
            isTriedWhole ? trial : std::floor(QRandomGenerator::global()->generateDouble() * (values - 1));
        if (!formula.valueAt(X))
            return X;
    }
    return std::nullopt;
}

bool losesItsSign(const SignalRow &signal)
{
    const int bits = platform::parseInt(signal[Bits]).value_or(0);
    if (signal[Sign].toUpper() != QString(isSigned).toUpper() || signedX(bits) == "X")
        return false;
    // A formula that takes the bits' range off a negative value gives the same with and without its sign.
    const double range = std::exp2(bits), raw = range * 3 / 4;
    formats::Formula formula(platform::trim(signal[Calculate]));
    const Result<double> read = formula.valueAt(raw), meant = formula.valueAt(raw - range);
    return !read || !meant || !(std::abs(*read - *meant) <= 1e-6 * std::abs(*meant));
}

} // namespace

std::optional<Fault> TestExpressions(SignalRows &rows, const std::function<bool(double)> &goOn)
{
    const size_t count = profileLength(rows);
    const auto namesakes = nextNamesakes(rows, count);
    for (size_t row = 0; row < count; ++row) {
        SignalRow &signal = rows[row];
        if (platform::trim(signal[Signal]).contains(u' '))
            return Fault{row, Signal, "<space> is not a legal character in signal names: " + signal[Signal]};
        if (const auto other = namesakes[row])
            return Fault{*other, Signal, rows[*other][Signal] + " is not a unique name."};
        if (const auto fault = misplaced(signal, row))
            return fault;
        if (const auto fault = unwritable(signal, row))
            return fault;
        if (signal[Calculate].isEmpty())
            signal[Calculate] = "X";
        if (const std::optional<double> X = failingValue(signal))
            return Fault{row, Calculate,
                         QString("Invalid expression when X = %1 in \"%2\"")
                             .arg(QString::number(*X, 'f', 0), signal[Calculate])};
        if (!goOn(double(row + 1) / double(count)))
            break;
    }
    return std::nullopt;
}

QStringList namesOutsideFormulas(const SignalRows &rows)
{
    QStringList names;
    for (size_t row = 0; row < profileLength(rows); ++row) {
        const QString name = platform::trim(rows[row][Signal]);
        if (!std::ranges::all_of(name, formats::isNameCharacter))
            names.append(name);
    }
    return names;
}

SignalRows withoutTheirSign(const SignalRows &rows)
{
    SignalRows found;
    std::copy_if(rows.begin(), rows.begin() + qsizetype(profileLength(rows)), std::back_inserter(found),
                 losesItsSign);
    return found;
}

} // namespace canedit
