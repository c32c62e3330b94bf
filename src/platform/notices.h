#pragma once

#include <QString>

#include <functional>

namespace platform {

// Sentences for somebody who works on meanwhile. All that a program tells in this way share one box, which
// takes no key from another window. UI thread only.
class Notices
{
public:
    Notices() = default;
    ~Notices(); // takes them back
    Q_DISABLE_COPY_MOVE(Notices)

    // `sentence` is called now and then until the box is closed, and gives nothing once it is no longer true.
    void tell(std::function<QString()> sentence);
};

} // namespace platform
