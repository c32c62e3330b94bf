/*
 * Lets the operator pick a bitmap and shows it in a preview. The static path is the only result:
 * browsing writes it and showImage reads it, so the window opens with the last choice. A change of
 * the path has to be followed by showImage, which alone decides whether OK can be pressed.
 */
#include "datamgmt/reports/cellgroup/headerimageform.h"

#include "datamgmt/frame/boxes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/filedialogs.h"

namespace datamgmt {
namespace {

constexpr QSize imageSize(422, 134);

} // namespace

TImageForm::TImageForm(QWidget *parent) : Dialog("ImageForm", "Select Header Image", parent)
{
    m_image = add(widgets::label("Image"), 1);
    m_image->setAlignment(Qt::AlignCenter);
    m_image->setMinimumSize(imageSize);
    addButton("BrowseBtn", "Browse", [this] { BrowseBtnClick(); });
    m_ok = addButton(
        "OKBtn", "OK", [this] { accept(); }, QDialogButtonBox::AcceptRole);
    setEnterButton(m_ok);
    showImage();
}

void TImageForm::BrowseBtnClick()
{
    const QString start = platform::fileExists(ImagePath)        ? platform::folderOf(ImagePath)
                          : platform::folderExists("C:\\Trevik") ? "C:\\Trevik"
                                                                 : QString();
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Select Header Image", .start = start, .filters = {"Bitmap (*.bmp)"}});
    // After a cancelled choice or a file that isn't there, the path and the preview stay as they
    // were.
    if (!path || !platform::fileExists(*path))
        return;
    ImagePath = *path;
    showImage();
    if (!m_ok->isEnabled())
        tell("This file holds no picture that can be read.", platform::Severity::Error);
}

void TImageForm::showImage()
{
    // A file that can't be read becomes empty bytes and so a null image, which disables OK just as
    // a damaged picture does.
    const QImage image = QImage::fromData(platform::readFile(ImagePath).value_or(QByteArray()));
    m_ok->setEnabled(!image.isNull());
    // The picture is fitted in without distortion: 844 by 134 pixels are shown as 422 by 67.
    if (image.isNull())
        m_image->setText("Please select a (.bmp) image file ");
    else
        m_image->setPixmap(
            QPixmap::fromImage(image.scaled(imageSize, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
}

} // namespace datamgmt
