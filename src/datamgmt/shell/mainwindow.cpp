#include "datamgmt/shell/mainwindow.h"

#include "datamgmt/frame/backgroundwork.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/shell/dialogs/charttypedialog.h"
#include "datamgmt/shell/dialogs/searchpathform.h"
#include "platform/files/files.h"
#include "platform/uithread.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/firstsize.h"
#include "widgets/windows/logout.h"

#include <QCloseEvent>
#include <QMdiSubWindow>
#include <QStatusBar>

namespace datamgmt {

TMainForm::TMainForm(std::vector<WindowKind> kinds)
    : m_kinds(std::move(kinds)),
      m_area(new QMdiArea),
      m_readOut(widgets::label("ReadOut")),
      m_waitingNote(widgets::label("WaitingNote"))
{
    GeneralSettings = GetIni();
    setObjectName("MainForm");
    setWindowTitle("KVEL client");
    setCentralWidget(m_area);
    m_readOut->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    statusBar()->addWidget(m_readOut, 1);
    statusBar()->addPermanentWidget(m_waitingNote);
    makeCommands();
    makeMenus();
    showMenusOfActiveWindow();
    connect(m_area, &QMdiArea::subWindowActivated, this, &TMainForm::showMenusOfActiveWindow);
    widgets::giveFirstSize(*this, {1240, 800});
    widgets::closeBeforeLogout(*this, [this] { return UnSavedData; });
}

TMainForm::~TMainForm()
{
    m_area->disconnect(this);
    delete m_area; // its windows use our members
    waitForThoseLeft();
}

void TMainForm::start(const QStringList &arguments)
{
    show();
    platform::processPendingEvents(); // the places of the charts follow from the size that the window now
                                      // gets
    if (arguments.isEmpty())
        return;
    QStringList dataFiles;
    const QString defaultTemplate = GeneralSettings.ChartsPath + defaultTemplateName;
    QString templateFile = defaultTemplate;
    for (const QString &argument : arguments) {
        const QString path = locateArgument(argument, GeneralSettings);
        if (path.endsWith(u".QCT", Qt::CaseInsensitive))
            templateFile = path;
        else
            dataFiles << path;
    }
    if (dataFiles.isEmpty())
        dataFiles = chooseDataFiles();
    if (!dataFiles.isEmpty())
        OpenTemplate(platform::fileExists(templateFile) ? templateFile : defaultTemplate, dataFiles);
}

void TMainForm::showReadOut(const QString &text)
{
    m_readOut->setText(text);
}

std::shared_ptr<void> TMainForm::noteWaiting(const QString &command)
{
    const auto show = [this] { m_waitingNote->setText(m_waiting.isEmpty() ? QString() : m_waiting.last()); };
    const QString note = command + " waits until all data files are read.";
    m_waiting << note;
    show();
    return {this, [this, note, show](void *) {
                m_waiting.removeOne(note);
                show();
            }};
}

QList<ChildWindow *> TMainForm::childWindows(QMdiArea::WindowOrder order) const
{
    QList<ChildWindow *> all;
    for (const QMdiSubWindow *frame : m_area->subWindowList(order)) {
        if (auto *child = qobject_cast<ChildWindow *>(frame->widget()))
            all << child;
    }
    return all;
}

ChildWindow *TMainForm::addWindow(const WindowKind &kind)
{
    ChildWindow *child = kind.make(*this);
    child->setAttribute(Qt::WA_DeleteOnClose);
    connect(child, &QObject::destroyed, this, &TMainForm::callWhenAllComplete, Qt::QueuedConnection);
    connect(child, &ChildWindow::completed, this, &TMainForm::callWhenAllComplete, Qt::QueuedConnection);
    QMdiSubWindow *frame = m_area->addSubWindow(child);
    placeInCascade(frame, childCount() - 1);
    frame->show();
    return child;
}

// Beside the title of the one before, and always in full.
void TMainForm::placeInCascade(QMdiSubWindow *frame, int place)
{
    constexpr int step = 28;
    const QSize room = m_area->size();
    frame->setGeometry(place * step % std::max(room.width() / 3, 1),
                       place * step % std::max(room.height() / 3, 1), room.width() * 2 / 3,
                       room.height() * 2 / 3);
}

// The area's own way would make every chart as small as it can be.
void TMainForm::cascadeWindows()
{
    int place = 0;
    for (QMdiSubWindow *frame : m_area->subWindowList(QMdiArea::StackingOrder)) {
        if (frame->isMinimized())
            continue;
        if (frame->isMaximized())
            frame->showNormal();
        placeInCascade(frame, place++);
    }
}

void TMainForm::closeChildWindows()
{
    m_area->closeAllSubWindows();
}

bool TMainForm::isLoading() const
{
    return std::ranges::any_of(childWindows(), &ChildWindow::isLoading);
}

void TMainForm::whenAllComplete(const QString &command, std::function<void()> call)
{
    m_whenAllComplete.push_back({std::move(call), isLoading() ? noteWaiting(command) : nullptr});
    callWhenAllComplete();
}

void TMainForm::callWhenAllComplete()
{
    if (isLoading())
        return;
    for (WaitingCall &waiting : std::exchange(m_whenAllComplete, {})) {
        waiting.note.reset();
        waiting.call();
    }
}

void TMainForm::refreshAll(bool isAutomatic)
{
    if (isAutomatic && std::ranges::any_of(childWindows(), &ChildWindow::isPlacing))
        return;
    for (ChildWindow *child : childWindows()) {
        if (!isAutomatic || !child->isLoading()) // or a long load would never come to its end
            child->refresh(isAutomatic);
    }
}

std::vector<WindowKind>::const_iterator TMainForm::askKind()
{
    QStringList types;
    for (const WindowKind &kind : m_kinds)
        types << kind.typeName;
    const std::optional<int> type = askChartType(this, types);
    return type ? m_kinds.begin() + *type : m_kinds.end();
}

void TMainForm::New1Click()
{
    const auto type = GeneralSettings.FRAmode
                          ? std::ranges::find(m_kinds, "Impedance Chart", &WindowKind::sectionName)
                          : askKind();
    if (type == m_kinds.end())
        return;
    addWindow(*type)->AddFiles();
    UnSavedData = true;
}

void TMainForm::SearchPaths1Click()
{
    if (TSearchPathForm(GeneralSettings, this).edit())
        storeSettings();
}

void TMainForm::closeEvent(QCloseEvent *event)
{
    if (UnSavedData && !confirmCarefully("You have unsaved data. Proceed with closing?"))
        event->ignore();
}

} // namespace datamgmt
