#pragma once

#include <QWidget>

class QLabel;

namespace controls {
class ProgressBarX;
}

namespace frontend {

// Covers the screen while the program starts.
class Splash : public QWidget
{
    Q_OBJECT

public:
    Splash();

    // Paints at once, since the start-up handles no events.
    void showStep(int percent, const QString &caption);

private:
    controls::ProgressBarX *m_bar;
    QLabel *m_caption;
};

} // namespace frontend
