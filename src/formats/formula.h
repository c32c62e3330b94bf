#pragma once

#include "platform/result.h"

#include <memory>

namespace formats {

// A user's formula in the variable X, compiled when it is first needed. Letter case does not matter.
// Operators: + - * / % ^, the comparisons = <> < > <= >= (1 or 0), & and |.
class Formula
{
public:
    Formula();
    explicit Formula(QString text);
    Formula(Formula &&) noexcept;
    Formula &operator=(Formula &&) noexcept;
    ~Formula();

    const QString &text() const { return m_text; }
    // Fails for a text that is no formula and for a result that is no finite number.
    Result<double> valueAt(double X);

private:
    struct Compiled; // keeps the parser's headers out of ours

    QString m_text;
    QString m_syntaxError;
    std::unique_ptr<Compiled> m_compiled;
};

} // namespace formats
