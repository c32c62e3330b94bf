#pragma once

#include <QString>

namespace platform {

// formatMask() for millions of numbers. The text is the same; a mask of digit places alone, such as
// "#,##0.###", is read once and then costs no memory.
class NumberMask
{
public:
    explicit NumberMask(QString mask = {});
    static NumberMask localized(QString mask); // with the separators of localized()

    void appendTo(QString &text, double value) const;
    // Half of the last decimal place that is shown; 0 for a mask that is more than digit places.
    double roundingMargin() const { return m_plain ? 0.5 / m_scale : 0; }

private:
    void appendDigits(QString &text, quint64 scaled, bool negative) const;

    QString m_mask;
    QChar m_point = u'.', m_group = u',';
    bool m_plain = false;
    bool m_grouped = false;
    int m_wholeZeros = 0, m_decimalPlaces = 0, m_decimalZeros = 0;
    double m_scale = 1;
};

} // namespace platform
