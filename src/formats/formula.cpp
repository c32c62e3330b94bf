/*
 * Evaluates a user's formula at a given X and keeps the compiled form for later calls.
 */
#include "formats/formula.h"

#include "formats/expression/arithmetic.h"

namespace formats {

// These members are defined here because unique_ptr needs the complete type Arithmetic to destroy
// it.
Formula::Formula() = default;
Formula::Formula(QString text) : m_text(std::move(text)) {}
Formula::Formula(Formula &&) noexcept = default;
Formula &Formula::operator=(Formula &&) noexcept = default;
Formula::~Formula() = default;

Result<double> Formula::valueAt(double X)
{
    if (!m_compiled)
        m_compiled = std::make_unique<Arithmetic>(m_text.toUpper(), QStringList{"X"});
    // Index 0 is the "X" of the list given at compilation.
    m_compiled->setVariable(0, X);
    return m_compiled->evaluate().map_error([&](const QString &reason) {
        return QString("The formula \"%1\" has no value at X = %2. %3")
            .arg(m_text, QString::number(X), reason);
    });
}

} // namespace formats
