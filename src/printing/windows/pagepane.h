#pragma once

#include <QAbstractScrollArea>
#include <QImage>

#include <functional>
#include <map>

namespace printing {

// Pages one under the other. Only those in sight are drawn, and each only once while it stays near.
class PagePane : public QAbstractScrollArea
{
public:
    using Renderer = std::function<QImage(int page, QSize pixels)>;

    PagePane(int pageCount, Renderer render);

    QSize pageSize() const { return m_pageSize; }
    void setPageSize(QSize size);

    int currentPage() const; // from 1; the last one once the end is reached
    void showPage(int page);
    void stepPages(int pages);

    QSize sizeHint() const override { return {860, 600}; }

private:
    int pitch() const;
    QRect placeOf(int page) const;
    void setRanges();
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

    int m_pageCount;
    Renderer m_render;
    QSize m_pageSize{1, 1};
    std::map<int, QImage> m_pictures;
};

} // namespace printing
