#pragma once

#include <QProcess>

namespace test {

// A screen, and the session manager of a desktop for one program. That finds both in `environment`.
class Desktop
{
public:
    Desktop();
    ~Desktop();
    Q_DISABLE_COPY_MOVE(Desktop)

    void logOut();
    void letAsk(); // other programs' questions come first
    // What the program has told next: "wants to ask", "refused" or "agreed" to what it has asked, and
    // "restart N" once it has saved its session.
    QByteArray heard();

    QProcess screen, manager;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
};

} // namespace test
