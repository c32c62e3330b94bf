#pragma once

#include <QTimer>
#include <QWidget>

namespace frontend {

struct EngineWindow;

// The maintenance window: a page that the main frame shows in place of the status window, under `frameTitle`.
class Checkout : public QWidget
{
    Q_OBJECT

public:
    static constexpr char frameTitle[] = "Setup and Maintenance";

    explicit Checkout(QWidget *parent = nullptr);

    // Stores the channel tables, refreshes the status grid and emits returned().
    void gosys_Click();

Q_SIGNALS:
    // The frame shows the status window under its own title again, and deletes this page.
    void returned();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void openEngineWindow(const EngineWindow &window);
    void checkChannels();
    void setUpUsers();
    void setUpChambers();
    void setDisplay();

    QTimer m_engineWindowTimer;
};

} // namespace frontend
