#pragma once

#include <span>

// A channel is selected while its state is Selected; only an available one can become so.
namespace frontend {

class ChannelModel;

// Available or Selected.
bool isFree(int channel);

// Makes the channel current and toggles it; one with a problem tells what it is.
void clickChannel(ChannelModel &channels, int channel);
// Toggles each once; the first that is free is clicked.
void toggleBlock(ChannelModel &channels, std::span<const int> block);
void selectOnly(int channel);

int CountSMBSelected();

} // namespace frontend
