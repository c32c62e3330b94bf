#pragma once

#include "platform/result.h"

class QWidget;

namespace frontend {

class ChannelModel;

// Lets the operator choose the printer, and tells of a failure.
void printIntermediate(const ChannelModel &channels, QWidget *parent);

// The rows of all channels, on the current printer.
Result<void> printIntermediateTable(const ChannelModel &channels);

} // namespace frontend
