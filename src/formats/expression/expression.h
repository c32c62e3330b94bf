#pragma once

#include "formats/expression/items.h"
#include "platform/result.h"

#include <memory>

namespace formats {

// Where the names of a formula get their values: from a channel, or from whoever checks the formula.
class ItemSource
{
public:
    // Nothing for an item that does not exist, such as an auxiliary input that the channel lacks.
    virtual std::optional<double> valueOf(const Item &item) = 0;
    // False while the item's device tells no value.
    virtual bool hasArrived(const Item &) { return true; }

protected:
    ~ItemSource() = default;
};

// A formula as ParseFirst leaves it, scanned and compiled once. Copies share the compiled form, so all of
// them belong to one thread.
class Expression
{
public:
    explicit Expression(const QString &text);

    const QString &text() const;
    // Whether all its names have values.
    bool isReady(ItemSource &source) const;
    Result<double> evaluate(ItemSource &source) const;
    // Nothing while a value is missing, unless the result is the same whatever that may be: as in a branch of
    // IF that is not taken, or in a condition that is true already.
    Result<std::optional<double>> evaluateIfKnown(ItemSource &source) const;
    // The text with the values in place of the names, to show what was evaluated.
    QString ParseSecond(ItemSource &source) const;

private:
    struct Compiled;

    std::shared_ptr<Compiled> m_compiled;
};

} // namespace formats
