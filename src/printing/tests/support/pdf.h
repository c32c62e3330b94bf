#pragma once

#include <QImage>

#include <vector>

namespace test {

// A PDF file as the poppler tools see it. Lengths are in inches from the top left corner of a page.
class Pdf
{
public:
    struct Word {
        QString text;
        QRectF box;
    };

    explicit Pdf(QString path);

    int pageCount() const { return int(m_pages.size()); }
    QSizeF pageSize(int page = 1) const { return m_pages.at(page - 1).size; }
    QString text(int page) const; // the words in the order in which they were drawn
    QRectF placeOf(const QString &word, int page = 1) const; // its absence ends the test
    QImage picture(int page, int dotsPerInch) const;
    QString imageList() const;

private:
    struct Page {
        QSizeF size;
        std::vector<Word> words;
    };

    QString m_path;
    std::vector<Page> m_pages;
};

// Saves a page beside the pictures of the windows, for people to look at.
void keepPicture(const QImage &picture, const QString &name);

} // namespace test
