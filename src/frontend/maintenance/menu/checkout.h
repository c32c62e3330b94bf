#pragma once

#include <QWidget>

#include <vector>

namespace frontend {

// The maintenance window: a page that the main frame shows in place of the status window, under `frameTitle`.
// It is disabled while one of its commands, or the engine's window that one opened, is at work.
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
    struct Command;
    static std::vector<Command> commands();

    void run(const Command &command);
    void awaitEngineWindow(const Command &command);
};

} // namespace frontend
