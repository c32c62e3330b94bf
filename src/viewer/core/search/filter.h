#pragma once

#include "platform/result.h"
#include "viewer/core/search/comparison.h"
#include "viewer/core/store.h"

namespace viewer {

struct TFilterSettings {
    int FilterField = field::None;
    int FilterOp = op::None;
    QString FilterValue; // as typed

    bool operator==(const TFilterSettings &) const = default;
};

struct TFilters {
    bool FilterOn = false;
    bool And12 = false, Or12 = true, And23 = false, Or23 = true;
    bool Logic12 = true, Logic23 = false; // (1 2) 3, or 1 (2 3)
    std::array<TFilterSettings, 3> FilterSettings;
    bool Saved = false; // kept in the settings file
    QString FName;      // of the filter file last used, without folder and extension

    bool operator==(const TFilters &) const = default;
    QString statusText() const;
};

// The first value that can't be evaluated.
struct FilterComplaint {
    int condition;
    QString text;
};
std::optional<FilterComplaint> checkFilter(const TFilters &filters);

// A filter with its values read, for the records of one store. A condition that is not set, or can't be
// evaluated, is false.
class RecordFilter
{
public:
    explicit RecordFilter(const TFilters &filters = {}, const GridColumns &columns = {});

    // Whether the other would let the same records pass.
    bool passesLike(const RecordFilter &other) const;

    bool RecordPassesFilter(const Record &record, const SharedList<QString> &texts)
    {
        return !m_filters.FilterOn || evaluate(record, texts);
    }

private:
    struct Condition : TFilterSettings {
        std::optional<bool> always;
        double nth = 0;
        Comparison comparison;
        std::vector<bool> answers; // for each step code, or each sub-level that was met

        Condition(const TFilterSettings &settings, const GridColumns &columns);
        bool holds(const Record &record, const SharedList<QString> &texts);
    };

    bool evaluate(const Record &record, const SharedList<QString> &texts);

    TFilters m_filters;
    std::vector<Condition> m_conditions;
};

} // namespace viewer
