// All lines of a drawing that are made of letters, written to a file for whoever looks for a fault in them.

#include "foundation/QRTRepRender.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/Vis2DLineTypeServices.h"
#include "renders/LineTypeFont.h"
#include "settings/QRTLineSettings.h"
#include "settings/QRTVizDisplayContext.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "system/QRTFiles.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <cstdio>
#include <filesystem>
#include <memory>

using namespace QRTInternal;

namespace {

class Vis2DLineTypeDumpRender : public QRTRepRender
{
public:
    explicit Vis2DLineTypeDumpRender(const QRTSupport& support) : QRTRepRender(support) {}

    void Draw2DLine(QRT2DLineGP& line) override
    {
        // The status is fetched here since Dump takes it by pointer; both kinds of arcs pass null
        // and so have no such field in their records.
        const std::int32_t status = line.GetTessStatus(1);
        Dump(line, 1, &status);
    }
    void Draw2DArcCircle(QRT2DArcCircleGP& arc) override { Dump(arc, 2, nullptr); }
    void Draw2DArcEllipse(QRT2DArcEllipseGP& arc) override { Dump(arc, 3, nullptr); }

    QRTStreamer records;
    std::uint32_t count = 0;

private:
    /// Kind · of a line its status · the primitive · the letter · its height
    void Dump(QRTGraphicPrimitive& primitive, int kind, const std::int32_t* status)
    {
        constexpr unsigned short Letters = 2;
        unsigned short pattern, ratio, type;
        QRTGetLinetype(static_cast<int>(GetCurrentAttribute().GetLineType()), &pattern, &ratio, &type,
                       GetSupport() ? GetSupport()->GetDisplayContext() : nullptr);
        if (type != Letters)
            return;
        // Counted only after the test of the type, so that the count in the header matches the
        // records that really follow.
        ++count;
        records.WriteInt(kind);
        // A reader has to look at the kind first: after kind 1 comes this integer, after kinds 2
        // and 3 the primitive at once.
        if (status)
            records.WriteInt(*status);
        primitive.Stream(records, 0);
        records.WriteShort(static_cast<short>(pattern));
        QRT4x4Matrix matrix;
        // The division makes up for the current matrix: at scale 2 the record holds 4 / 2 = 2,
        // which the matrix brings back to 4. Without a matrix the scale counts as 1, and a scale
        // of zero or less leaves the height undivided.
        const float scale = GetCurrentMatrix(matrix) ? matrix.GetScaling() : 1;
        records.WriteFloat(scale > 0 ? LetterHeight / scale : LetterHeight);
    }
};

} // namespace

void Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(QRTSupport& support)
{
    // The dump is made once in a process. A call without a current viewer returns before the flag
    // is set, so a later one can still do the work.
    static bool isDone = false;
    QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    if (isDone || !viewer)
        return;
    // Set before the work, so a missing folder or a file that cannot be opened uses up the one
    // attempt, too.
    isDone = true;

    Vis2DLineTypeDumpRender render(support);
    ::list<QRTViewpoint> viewpoints;
    viewpoints.Append(viewer->GetMain2DViewpoint());
    render.Draw(viewpoints, 0, 0);

    const char* const folder = QRTGetEnv("QRTTemp");
    if (!folder)
        return;
    const std::string path = QRTMakePath(folder, "Vis2DLineTypeServices_Input");
    // The pointer closes the file at the end of this block, and calls fclose only if fopen gave a
    // file. If it gave none, the font is still copied below.
    if (const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "wb"), std::fclose); file) {
        // Two 32-bit numbers lead the file, 8 bytes in the byte order of the machine: how many
        // records there are, then how many bytes they take.
        const std::uint32_t header[] = {render.count, render.records.GetLength()};
        std::fwrite(header, sizeof(header), 1, file.get());
        std::fwrite(render.records.GetBuffer(), 1, render.records.GetLength(), file.get());
    }
    QRTUnicodeString name, fontFolder;
    if (const QRTVizDisplayContext* context = support.GetDisplayContext())
        context->GetLineTypeFontName(name, fontFolder);
    if (name.GetLengthInChar() == 0)
        return;
    // With an error code copy_file does not throw when the font is missing or cannot be written;
    // the dump then stays without it.
    std::error_code ignored;
    std::filesystem::copy_file(
        QRTMakePath(fontFolder.ConvertToString().ConvertToChar(), name.ConvertToString().ConvertToChar()),
        QRTMakePath(folder, "Vis2DLineTypeServices_LINE.font"), std::filesystem::copy_options::overwrite_existing,
        ignored);
}
