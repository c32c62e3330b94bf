/*
 * Computes the summary blocks below the data files. A table pairs each statistic with the setting
 * that shows it and the function that computes it; summaryOf makes a block for each one shown and
 * fills it cell by cell from the values that the files have there. A statistic that can't be given
 * is noValue, which the grid shows as an empty text.
 */
#include "datamgmt/statistics/core/summary.h"

namespace datamgmt {
namespace {

using Values = std::span<const double>;

double averageOf(Values values)
{
    double sum = 0;
    for (const double value : values)
        sum += value;
    return values.empty() ? noValue : sum / double(values.size());
}

double deviationOf(Values values, size_t degreesOfFreedom)
{
    // One value has no spread; this also keeps the sample's divisor, size - 1, above zero.
    if (values.size() < 2)
        return noValue;
    const double average = averageOf(values);
    double squares = 0;
    for (const double value : values)
        squares += (value - average) * (value - average);
    // For 2, 4, 6 the average is 4 and the squares add up to 8: the population gives sqrt(8 / 3),
    // about 1.63, and the sample sqrt(8 / 2) = 2.
    return std::sqrt(squares / double(degreesOfFreedom));
}

// By magnitude, with its sign; the first of equal ones.
double largestOf(Values values)
{
    // From -5, 3, 5 comes -5, as an equal magnitude doesn't replace it. Zeros alone leave it at 0,
    // which counts as no value.
    double largest = 0;
    for (const double value : values) {
        if (std::abs(value) > std::abs(largest))
            largest = value;
    }
    return largest == 0 ? noValue : largest;
}

double smallestOf(Values values)
{
    double smallest = noValue;
    for (const double value : values) {
        // The first value replaces the NaN, since a comparison with NaN would be false. From -1,
        // 2, 1 comes -1.
        if (std::isnan(smallest) || std::abs(value) < std::abs(smallest))
            smallest = value;
    }
    return smallest;
}

struct Statistic {
    const char *name;
    bool StatisticsSettings::*isShown;
    double (*of)(Values);
};

constexpr Statistic statistics[] = {
    {"Average", &StatisticsSettings::ShowAverage, averageOf},
    {"Population std. deviation", &StatisticsSettings::ShowPStdDev,
     [](Values values) { return deviationOf(values, values.size()); }},
    {"Sample std. deviation", &StatisticsSettings::ShowSStdDev,
     [](Values values) { return deviationOf(values, values.size() - 1); }},
    {"Max. value", &StatisticsSettings::ShowMax, largestOf},
    {"Min. value", &StatisticsSettings::ShowMin, smallestOf},
    {"Range", &StatisticsSettings::ShowRange,
     [](Values values) {
         // Both ends are chosen by magnitude but subtracted with their signs: 5, -1, 3 give 5 -
         // (-1) = 6. If the largest is negative or missing, there is no range.
         const double largest = largestOf(values);
         return largest > 0 ? largest - smallestOf(values) : noValue;
     }},
};

} // namespace

std::vector<FileRows> summaryOf(const std::vector<FileRows> &files, const StatisticsSettings &settings)
{
    std::vector<FileRows> summary;
    std::vector<const Statistic *> shown;
    // The first file stands for all, so each must have as many cells; StatisticsGrid sees to that
    // beforehand.
    const size_t cells = files.empty() ? 0 : files.front().values.size();
    for (const Statistic &statistic : statistics) {
        if (settings.*statistic.isShown) {
            // `shown` and `summary` grow together, so the same index means the same statistic in
            // both.
            shown.push_back(&statistic);
            summary.push_back({statistic.name, std::vector<double>(cells, noValue)});
        }
    }
    std::vector<double> values;
    for (size_t cell = 0; cell < cells; ++cell) {
        values.clear();
        for (const FileRows &file : files) {
            if (!std::isnan(file.values[cell]))
                values.push_back(file.values[cell]);
        }
        // Without any value the cell keeps its noValue, and the functions aren't called with an
        // empty list.
        for (size_t i = 0; i < shown.size() && !values.empty(); ++i) {
            const double value = shown[i]->of(values);
            // The function's address tells which statistic it is, so a negative value is hidden in
            // the row of the maximum alone.
            const bool isHidden = settings.hidesNegativeMax && shown[i]->of == largestOf && value < 0;
            summary[i].values[cell] = isHidden ? noValue : value;
        }
    }
    return summary;
}

} // namespace datamgmt
