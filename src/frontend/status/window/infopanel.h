#pragma once

#include <QWidget>

#include <array>

class QLabel;
class QListWidget;
class QPlainTextEdit;
class QStackedWidget;

namespace controls {
class ProgressBarX;
}

namespace frontend {

// A second's worth of each.
struct LinkRates {
    qint64 status = 0, dataPoints = 0, steps = 0;
};

// The foot of the main window: legends, the link's rates, the status line and the boards that have failed.
class InfoPanel : public QWidget
{
    Q_OBJECT

public:
    static constexpr char noMessage[] = "Messages";

    explicit InfoPanel(bool showsSteps);

    // In place of the legends, where the colours in sight tell something else; empty brings them back.
    void showColorNote(const QString &note);
    void showMessage(const QString &text);
    QString message() const;
    void showRates(const LinkRates &rates);
    void showFailedBoards(const std::vector<int> &boards); // from 0

    // The status line flashes, and a bar tells how much of the longest wait is over.
    void showWaiting(int pass, int passes);
    void endWaiting();

private:
    QWidget *communicationStatus(bool showsSteps);
    QWidget *systemStatus();

    QStackedWidget *m_legends;
    QLabel *m_colorNote;
    std::array<controls::ProgressBarX *, 3> m_rates{};
    QPlainTextEdit *m_message;
    controls::ProgressBarX *m_waiting;
    QListWidget *m_boardList;
    QWidget *m_boardFailure = nullptr;
    std::vector<int> m_failedBoards;
};

} // namespace frontend
