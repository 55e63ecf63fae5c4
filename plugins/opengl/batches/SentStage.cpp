/*
 * Uploads what a stage holds into stream buffers and writes into its calls where their rows went.
 * Send first gathers the instances and pieces of all calls into two shared lists, so that a call
 * needs only a first row and a count, and then shows the filled buffers through textures. The
 * texture names live as long as the object, so calls can be given them before the buffers behind
 * them are filled.
 */
#include "opengl/batches/SentStage.h"

#include "opengl/gl/BufferTexture.h"

namespace QRTInternal {

SentStage::SentStage()
{
    glGenTextures(TableCount, _tables);
}

SentStage::~SentStage()
{
    DeleteTextures();
    glDeleteTextures(TableCount, _tables);
}

void SentStage::DeleteTextures()
{
    if (_oldTextures.empty())
        return;
    glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
    _oldTextures.clear();
}

template <class Row>
GLuint SentStage::Fill(const std::vector<Row>& rows)
{
    // Without rows there is no buffer but 0, which Send tests before it tells calls of their
    // instances.
    return rows.empty() ? 0 : _buffers.Fill(rows.data(), rows.size() * sizeof(Row));
}

void SentStage::ListInstances(Call& call)
{
    call.places = {.first = static_cast<std::uint32_t>(_instances.size()),
                   .count = static_cast<std::uint32_t>(call.instances.size()),
                   .leaves = _tables[Leaves],
                   .frames = _tables[Frames],
                   .areCut = _tables[Cut]};
    _instances.insert(_instances.end(), call.instances.begin(), call.instances.end());
}

void SentStage::ListPieces(Call& call)
{
    Pieces& pieces = call.pieces;
    const std::size_t first = _pieces.size();
    _pieces.insert(_pieces.end(), call.cut.begin(), call.cut.end());
    pieces.cornerCount = Piece::Balance(_pieces, first);
    pieces.first = static_cast<std::uint32_t>(first);
    // Counted only after Balance has worked on the list, from its size, so that rows it may add or
    // drop are reckoned with.
    pieces.count = static_cast<std::uint32_t>(_pieces.size() - first);
    pieces.list = _tables[PieceList];
    pieces.leaves = _tables[Leaves];
    pieces.frames = _tables[Frames];
    pieces.areCut = _tables[Cut];
}

CallDrawer::Staged SentStage::Send(const Stage& stage, CallList& calls, bool tellsCutLeaves)
{
    _instances.clear();
    _pieces.clear();
    bool areStagedCut = false;
    for (Call& call : calls.GetAll())
        if (call.kind == Call::Instances) {
            ListInstances(call);
        } else if (call.kind == Call::Cut && !call.pieces.list) {
            // ListPieces sets the list, so a call that has one already isn't listed twice.
            ListPieces(call);
            // A null page means that the points or corners lie in the stage's own buffers, which
            // shaders then read through the last two tables.
            areStagedCut |= !call.pieces.pointPage || !call.pieces.cornerPage;
        }

    const CallDrawer::Staged staged{Fill(stage.GetPoints()), Fill(stage.GetCorners()), Fill(stage.GetTints()),
                                    _tables[Points], _tables[Corners]};
    if (_instances.empty() && _pieces.empty())
        return staged;
    ShowBuffer(_tables[Leaves], GL_RGBA32F, Fill(stage.GetLeaves()));
    ShowBuffer(_tables[Frames], GL_RGBA32F, Fill(stage.GetFrames()));
    if (tellsCutLeaves)
        ShowBuffer(_tables[Cut], GL_R32UI, Fill(stage.GetCutLeaves()));
    if (const GLuint instances = Fill(_instances))
        for (Call& call : calls.GetAll())
            if (call.kind == Call::Instances)
                call.places.instances = instances;
    if (!_pieces.empty())
        ShowBuffer(_tables[PieceList], GL_RGBA32UI, Fill(_pieces));
    if (areStagedCut) {
        ShowBuffer(_tables[Points], GL_RGBA32F, staged.points);
        ShowBuffer(_tables[Corners], GL_R32UI, staged.corners);
    }
    return staged;
}

} // namespace QRTInternal
