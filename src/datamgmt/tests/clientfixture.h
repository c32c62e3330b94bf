#pragma once

#include "datamgmt/program/windowkinds.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/files/files.h"
#include "testing/mutation.h"
#include "testing/windows/windows.h"

#include <QMdiArea>
#include <QMdiSubWindow>

namespace test {

// The client beside a tester's installation, with its user.
class Client : public testing::Test
{
protected:
    static inline const QString system = "C:\\Trevik\\System\\Lab1", active = system + "\\Active\\",
                                charts = system + "\\KVEL\\";

    static constexpr char timeTemplate[] =
        "*********Trevik Template File*********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
        "Time Chart\t1\r\n\tChart settings\r\n"
        "\tCurve\t1\r\n\t\tDataFileName\tTEMPLATE\r\n\r\n";

    Client()
    {
        putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        must(platform::makeFolders(charts));
        putFile(charts + "Default.QCT", timeTemplate);
    }

    // A cell that charges and discharges, with a record a minute.
    static QString putCell(const QString &name, int records = 300, double startVolts = 3.6)
    {
        legacy::FileBuilder file;
        for (int number = 1; number <= records; ++number) {
            const int phase = (number - 1) / 25 % 4, inPhase = (number - 1) % 25;
            const double amps = phase % 2 ? 0 : 1.5;
            file.add({.number = number,
                      .mode = std::array{1, 4, 2, 4}[phase],
                      .step = phase + 1,
                      .cycle = (number + 99) / 100,
                      .seconds = number * 60.0,
                      .stepSeconds = inPhase * 60.0,
                      .volts = startVolts
                               + (phase == 0   ? inPhase * 0.024
                                  : phase == 1 ? 0.57
                                  : phase == 2 ? (24 - inPhase) * 0.024
                                               : 0),
                      .amps = amps,
                      .ampHours = amps * inPhase / 60});
        }
        return putFile(active + name, file.bytes);
    }

    void start(const QStringList &arguments = {})
    {
        window.emplace(datamgmt::windowKinds());
        window->start(arguments);
        settle();
    }
    void settle()
    {
        ASSERT_TRUE(eventually([&] {
            return std::ranges::none_of(children(), [](const auto *child) { return child->isLoading(); });
        }));
    }
    void choose(const QString &item) // of the active window's menus, or else the main window's
    {
        datamgmt::ChildWindow *child = activeChild();
        click(child && child->findChild<QAction *>(item) ? static_cast<QObject &>(*child) : *window, item);
        settle();
    }
    // Saves the active chart, and opens its file with many kinds of damage from `section` on.
    void openDamaged(const QByteArray &section)
    {
        const QString path = charts + "Damaged.QCF";
        {
            FileAnswers answers({path});
            choose("Savethischart1");
        }
        const QByteArray saved = contentOf(path);
        const qsizetype head = saved.indexOf(section);
        ASSERT_GT(head, 0);
        forEachMutation(saved.sliced(head), [&](const QByteArray &damaged) {
            putFile(path, saved.first(head) + damaged);
            FileAnswers answers({path});
            choose("OpenChart1");
            processEventsFor(std::chrono::milliseconds(1)); // draws
            window->findChild<QMdiArea *>()->closeAllSubWindows();
        });
    }

    QList<datamgmt::ChildWindow *> children() const
    {
        return window->findChildren<datamgmt::ChildWindow *>();
    }
    datamgmt::ChildWindow *activeChild() const
    {
        const QMdiSubWindow *frame = window->findChild<QMdiArea *>()->currentSubWindow();
        return frame ? qobject_cast<datamgmt::ChildWindow *>(frame->widget()) : nullptr;
    }

    Operator user;
    std::optional<datamgmt::TMainForm> window;
};

} // namespace test
