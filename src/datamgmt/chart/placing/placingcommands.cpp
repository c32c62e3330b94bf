/*
 * Connects the menus and the clicks on a chart with adding, changing and removing its texts and
 * lines. New items are filled in by a form and then handed to the view, where the user places them
 * with the mouse. Clicks on existing items arrive as signals with indexes into the window's
 * content, and the handlers here change that content, mark the window unsaved and tell the view.
 */
#include "datamgmt/chart/placing/placingcommands.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/placing/itemforms.h"
#include "datamgmt/frame/boxes.h"

#include <QMenu>

#include <ranges>

namespace datamgmt {
namespace {

// An index stands for an annotation that already exists; without one, the annotation is new.
void place(ChartWindow &window, const TAnnotation &annotation, std::optional<size_t> index = {})
{
    window.view().place(annotation, index);
    tell("Place annotation on the chart.", platform::Severity::Information);
}

void Addannotation1Click(ChartWindow &window)
{
    TAnnotation annotation;
    TAnnotationForm form(annotation, &window);
    // An annotation without text would be invisible, so OK with an empty field adds nothing.
    if (runModal(form) && !annotation.Text.isEmpty())
        place(window, annotation);
}

void Addline1Click(ChartWindow &window)
{
    TLine line{.Arrow = true};
    TLineForm form(line, &window);
    if (!runModal(form))
        return;
    // The form sets only the axis and the arrow; the end points come from the drag that the
    // message asks for.
    window.view().place(line);
    tell("Press left mouse button on starting point and drag to end point", platform::Severity::Information);
}

// Works on a copy, so that Cancel leaves the chart alone. With a text left, the annotation goes to
// the view to be placed again under its index; clearing the text is the way to delete it.
void editAnnotation(ChartWindow &window, size_t index)
{
    std::vector<TAnnotation> &annotations = window.content().annotations;
    TAnnotation annotation = annotations.at(index);
    TAnnotationForm form(annotation, &window);
    if (!runModal(form))
        return;
    if (!annotation.Text.isEmpty())
        return place(window, annotation, index);
    annotations.erase(annotations.begin() + ptrdiff_t(index));
    window.setUnsaved();
    window.view().contentChanged();
}

void removeLines(ChartWindow &window, const std::vector<size_t> &indexes)
{
    std::vector<TLine> &lines = window.content().lines;
    // From the last, so that the other indexes stay right.
    for (const size_t index : indexes | std::views::reverse) {
        using platform::Button;
        const Button answer = platform::ask({.text = "Remove line?",
                                             .severity = platform::Severity::Question,
                                             .buttons = {Button::Ok, Button::Cancel}});
        if (answer != Button::Ok)
            continue;
        lines.erase(lines.begin() + ptrdiff_t(index));
        window.setUnsaved();
        // Within the loop, so that the view knows of each removal before the next question.
        window.view().contentChanged();
    }
}

} // namespace

void addPlacingItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(menu, "Addannotation1", "Add &annotation", [&window] { Addannotation1Click(window); });
    window.addItem(menu, "Addline1", "Add &line", [&window] { Addline1Click(window); });

    // The window owns this second menu, which offers the same two commands at the mouse.
    auto *PopupMenu1 = new QMenu(&window);
    PopupMenu1->setObjectName("PopupMenu1");
    window.addItem(PopupMenu1, "AddAnnotationPopup", "Add annotation",
                   [&window] { Addannotation1Click(window); });
    window.addItem(PopupMenu1, "AddLinePopup", "Add line", [&window] { Addline1Click(window); });

    const ChartView &view = window.view();
    QObject::connect(&view, &ChartView::menuAsked, PopupMenu1,
                     [PopupMenu1](QPoint place) { PopupMenu1->popup(place); });
    // With the window as the receiver, Qt drops these connections when it is destroyed, so the
    // captured reference isn't used after that.
    QObject::connect(&view, &ChartView::annotationClicked, &window,
                     [&window](size_t index) { editAnnotation(window, index); });
    QObject::connect(&view, &ChartView::linesClicked, &window,
                     [&window](const std::vector<size_t> &indexes) { removeLines(window, indexes); });
}

} // namespace datamgmt
