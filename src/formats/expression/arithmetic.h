#pragma once

#include "platform/result.h"

#include <QStringList>
#include <memory>

namespace formats {

// Compiled arithmetic over named variables: the operators and functions that all of a user's formulas share.
// From weak to strong: |, &, !, the comparisons = <> < > <= >= (1 or 0), + -, * / %, ^.
class Arithmetic
{
public:
    // What has no value spoils a whole formula, or only what depends on it: "X | 1" is 1 whatever X may be,
    // and so are "IF(1, 1, X)" and "1 + 0 * X".
    enum class NoValue { Spoils, IsOpen };

    // The names of functions are in capitals.
    Arithmetic(const QString &text, const QStringList &variables, NoValue missing = NoValue::Spoils);
    ~Arithmetic();
    Q_DISABLE_COPY_MOVE(Arithmetic)

    void setVariable(std::size_t index, double value);
    // Fails for a text that is no formula, and when any part of it has no finite value.
    Result<double> evaluate();

private:
    struct Parser; // keeps the parser's headers out of ours

    std::unique_ptr<Parser> m_parser;
    std::vector<double> m_variables;
    QString m_syntaxError;
};

} // namespace formats
