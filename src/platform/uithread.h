#pragma once

#include <QScopedValueRollback>

#include <chrono>
#include <functional>

// The UI thread is the thread of the application object.
namespace platform {

bool isUiThread();

// Never blocks. Calls run in the order in which they were posted.
void postToUi(std::function<void()> call);

// Runs `call` on the UI thread and waits for it; on the UI thread it runs at once.
// False when it was not run because the application has ended.
bool callOnUi(const std::function<void()> &call);

// Waits until `done` holds; false when the time ran out. On the UI thread it serves callOnUi meanwhile, and
// nothing else, so that it can wait for a thread that is waiting for it.
bool waitServingCalls(const std::function<bool()> &done,
                      std::chrono::milliseconds limit = std::chrono::milliseconds::max());

// Whether input or any other event waits, without processing it.
bool isInputWaiting();
// The same, but rests until one comes or the time has passed.
bool waitForInput(std::chrono::nanoseconds limit);
void processPendingEvents();
// Mouse and keys stay in their queue, so nothing that they would open can keep this call from returning.
void processEventsButInput();
// While there is one with `true`, they do. Who acts on a key later, by a timer, waits for its end too.
[[nodiscard]] QScopedValueRollback<bool> holdInput(bool isHeld);
bool isInputHeld();

} // namespace platform
