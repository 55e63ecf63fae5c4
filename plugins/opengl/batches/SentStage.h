#pragma once

#include "opengl/batches/CallDrawer.h"
#include "opengl/batches/CallList.h"
#include "opengl/batches/Stage.h"
#include "opengl/gl/StreamBuffers.h"

#include <vector>

namespace QRTInternal {

/// What the stage holds and its calls read, on the card: for as long as it is being drawn.
class SentStage
{
public:
    SentStage();
    SentStage(const SentStage&) = delete;
    SentStage& operator=(const SentStage&) = delete;
    ~SentStage();

    /// Calls learn where their rows are.
    CallDrawer::Staged Send(const Stage& stage, CallList& calls, bool tellsCutLeaves);
    StreamBuffers& GetBuffers() { return _buffers; }
    void DeleteAfterwards(GLuint texture) { _oldTextures.push_back(texture); }
    void DeleteTextures(); ///< all is drawn that needed them

private:
    enum Table { Leaves, Frames, Cut, PieceList, Points, Corners, TableCount };

    template <class Row>
    GLuint Fill(const std::vector<Row>& rows);
    void ListInstances(Call& call);
    void ListPieces(Call& call);

    GLuint _tables[TableCount] = {};
    StreamBuffers _buffers;
    std::vector<GLuint> _oldTextures;
    // Of all calls, while they are sent
    std::vector<Instance> _instances;
    std::vector<Piece> _pieces;
};

} // namespace QRTInternal
