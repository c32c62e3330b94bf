#pragma once

#include "formats/expression/expression.h"

// The texts that are made of expressions. Like those, they are read as ParseFirst leaves them.
namespace formats {

inline constexpr QStringView setStepTag = u";SETSTEP=";

// -1 for what is not given, NaN for what has no value at the moment.
struct SetPointValues {
    float I = -1, P = -1, R = -1;
    float Extra = -1;       // the low level of a pulse
    std::optional<float> V; // may be below 0

    bool isComplete() const
    {
        return !std::isnan(I) && !std::isnan(P) && !std::isnan(R) && !std::isnan(Extra)
               && !std::isnan(V.value_or(0));
    }
};

// "I=VAR1*2;V=4.2;SETSTEP=3", or "EXTERNAL". A second I or P is the extra set point. A text that begins with
// ";" has no main set point.
class SetPointFormula
{
public:
    SetPointFormula() = default;
    explicit SetPointFormula(const QString &text);

    const QString &text() const { return m_text; }
    bool isEmpty() const { return m_text.isEmpty(); }
    bool isExternal() const { return m_isExternal; }
    bool hasStatements() const { return !m_statements.empty(); }
    int setStep() const { return m_setStep; } // the step that gets the set points, from 1; -1 without one

    bool isReady(ItemSource &source) const;
    // In a pulse without a main set point, the first I or P is the extra one.
    Result<SetPointValues> evaluate(ItemSource &source, bool inPulse) const;
    QString ParseSecond(ItemSource &source) const;

private:
    struct Statement {
        QString target; // "I="
        Expression value;
    };

    QString m_text;
    QString m_tail;
    std::vector<Statement> m_statements;
    bool m_isExternal = false;
    bool m_lacksMain = false;
    int m_setStep = -1;
};

enum class Section { None, Start, End, Maximum, Minimum, Continuous };

// Of a text that begins with "ATSTART:", "ATEND:", "ATMAX:", "ATMIN:" or "ATCONT:".
Section sectionOf(QStringView text);

// "ATMAX:VAR1=VOLT"
struct Assignment {
    explicit Assignment(const QString &text);

    QString ParseSecond(ItemSource &source) const;

    QString text;
    Section section;
    std::optional<Item> target; // a rate, variable or flag; nothing for any other name
    Expression value;
    bool isLiteralZero; // only that clears a flag: FLAG1=0.0 sets it
};

// The value of `key` among pairs written as "[DLL=My.dll][DumpData=1]"; empty without it.
QString GetKeyString(QString pairs, QStringView key);

} // namespace formats
