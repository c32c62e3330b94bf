#pragma once

#include "platform/result.h"

#include <memory>

namespace formats {

class Arithmetic;

// A user's formula in the variable X, compiled when it is first needed. Letter case does not matter.
// The formulas of a procedure, which name a channel's readings, are in expression/.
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
    QString m_text;
    std::unique_ptr<Arithmetic> m_compiled;
};

} // namespace formats
