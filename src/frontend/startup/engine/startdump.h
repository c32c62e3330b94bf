#pragma once

#include <QString>

// The steps that a start has reached, for whoever has to find out where it hung.
namespace frontend {

void AppendStartDump(const QString &text);
// After an orderly shutdown.
void removeStartDump();

} // namespace frontend
