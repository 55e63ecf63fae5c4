/*
 * Sets a view mode in the renderer while the filter is pushed, and takes it back when it is
 * popped. The mode can't change within a letter: SetRepViewMode has it checked, builds a new
 * letter with the result and hands that to the filter, and GetRepViewMode reads it from there. No
 * rep is hidden by it.
 */
#include "clipping/QRTVisRepViewModeFilter.h"

#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTRepRender.h"
#include "looks/QRTVizGetValidViewerViewMode.h"

namespace {

class ViewModeLetter : public l_QRTVisFilter
{
public:
    explicit ViewModeLetter(int mode) : mode(mode) {}

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override
    {
        l_QRTVisFilter::Push(render, stack);
        render.SetFilterRepViewMode(mode);
    }
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override
    {
        // Undoes the two steps of Push in reverse order, so that nested filters stay paired.
        render.UnSetFilterRepViewMode();
        l_QRTVisFilter::Pop(render, stack);
    }
    int IsFiltered(QRTRep&, QRTRepRender&) override { return 0; }
    HRESULT Publish(QRTVisPublisher& publisher) override { return PublishName(publisher, "QRTVisRepViewModeFilter"); }
    bool Concerns(const QRTRep&, const QRTRepRender&) const override { return false; }

    const int mode;
};

} // namespace

QRTVisRepViewModeFilter* QRTVisRepViewModeFilter::Create(int mode)
{
    auto* const filter = new QRTVisRepViewModeFilter;
    filter->SetRepViewMode(mode);
    return filter;
}

int QRTVisRepViewModeFilter::SetRepViewMode(int mode)
{
    const int kept = QRTVizGetValidRepFilterViewMode(mode, 1, 0);
    SetLetter(QRTMake<ViewModeLetter>(kept).Get());
    return kept;
}

void QRTVisRepViewModeFilter::GetRepViewMode(int& mode) const
{
    // Create sets a mode before it hands out the filter, so there is a letter to cast.
    mode = static_cast<const ViewModeLetter*>(GetLetter())->mode;
}
