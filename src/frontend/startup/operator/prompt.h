#pragma once

#include <QString>

#include <optional>

namespace frontend {

enum class InputKind { Anything = 0, Number = 1, WholeNumber = 3 };

// The trimmed entry; empty after Cancel, and at once while another prompt is open.
QString PromptOperator(const QString &prompt, InputKind kind, const QString &proposal = {});

// From 0, both included.
struct ChannelRange {
    int first = 0, last = 0;

    bool operator==(const ChannelRange &) const = default;
};

// Asks for the numbers as the grid shows them. Nothing after Cancel, or when it has refused them.
std::optional<ChannelRange> AskChannelRange();

} // namespace frontend
