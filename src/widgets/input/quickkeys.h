#pragma once

class QKeyEvent;

namespace widgets {

// The keys' half of guardQuickClicks().
void guardQuickKeys();

// To be called before a question whether to stop something is shown: there a quick Enter counts.
void awaitQuickEnter();

bool isEnter(const QKeyEvent &key);
// What presses a button.
bool isEnterOrBlank(const QKeyEvent &key);

} // namespace widgets
