#pragma once

#include <QStringView>

#include <vector>

namespace formats {

// The cycles that a user chose: "1-10, 25" has these, "50*" every 50th from there on, and "all" or an empty
// text every one. Cycle 1 is no multiple of anything.
class CycleRange
{
public:
    explicit CycleRange(QStringView text = {});

    bool holds(qint64 cycle) const { return m_chosen.hold(cycle); }
    // Also those that lie between the chosen ones.
    bool spans(qint64 cycle) const { return m_spanned.hold(cycle); }

private:
    struct Items {
        struct Span {
            qint64 first, last;
        };
        explicit Items(QByteArrayView text);
        bool hold(qint64 cycle) const;

        std::vector<Span> spans;
        std::vector<qint64> steps;
    };

    Items m_chosen, m_spanned;
};

} // namespace formats
