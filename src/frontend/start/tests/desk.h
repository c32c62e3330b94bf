#pragma once

#include "frontend/start/dialogs.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

namespace test {

inline const QString procedureFolder = sample::rootPath + "\\Procedur\\";
inline const QString archiveFolder = sample::sysPath + "\\Archive\\";

// An operator before the start dialog of the sample laboratory.
class Desk : public testing::Test
{
protected:
    explicit Desk(int channels = 8);

    // Marks the channel and opens the dialog for it; the engine is bound by then.
    void open(int channel = 0);
    void openAt(int channel, frontend::Aim::From from = frontend::Aim::From::Overview);
    void openJump(int channel);
    QWidget &dialog() const { return child(mainWindow, "Initialize2"); }

    // From now on no request reaches the engine.
    void catchRequests();

    // At once, as no scanner could: the field gets the focus and the text.
    void enter(const QString &field, const QString &text);
    QString textOf(const QString &field) const;
    bool shows(const QString &control) const { return child(dialog(), control).isVisible(); }
    QString focus() const
    {
        return dialog().focusWidget() ? dialog().focusWidget()->objectName() : QString();
    }
    void click(const QString &control) { test::click(dialog(), control); }
    void choose(const QString &procedure);
    void clickCell(const QString &table, int row, int column = 1);
    void editCell(int row, int column, const QString &text);
    // Returns when the dialog has taken it as a code.
    void scan(const QString &code);
    // From the list that the opener shows. Without a name the list is cancelled.
    void pickArchived(const QString &name, const QString &opener = "StartArchTestCheck");

    // The messages since the last call.
    QStringList told();

    Laboratory lab;
    QWidget mainWindow;
    std::vector<records::TStartTestParams> requests;

private:
    void openWith(const frontend::StartOpening &opening);

    std::optional<StandIn<void(const records::TStartTestParams *)>> m_catcher;
    qsizetype m_told = 0;
};

} // namespace test
