#pragma once

#include "foundation/QRTRepPath.h"
#include "geometry/QRT3x3Matrix.h"
#include "geometry/QRT4x4Matrix.h"
#include "picking/SharedMatrix.h"
#include "system/QRTRef.h"

#include <optional>

/// One hit of a pick. It tells the way from the scene down to the part, which of its faces or edges was hit, and where. Point,
/// normal and tangent are in the coordinates of the part; the functions with Global in their name answer those of the world.
///
/// Corners and sides in the window win over the place under the cursor, also those of a face's triangles. Whoever measures
/// surfaces picks with a window of 0.01 pixels, and gets that place. In drawings a hit always tells the place under the
/// cursor, also where a line or its end lies beside it.
class QRTPickPath : public QRTRepPath
{
public:
    explicit QRTPickPath(QRTViewpoint* viewpoint = nullptr) : QRTRepPath(viewpoint) {}
    explicit QRTPickPath(QRTRep* rep) { Load(rep); }
    QRTPickPath(const QRTPickPath& other) = default;
    QRTPickPath& operator=(const QRTPickPath& other) = default;
    ~QRTPickPath() override;

    // The way down, built by who walks the scene: one level deeper, the rep of this level, back up
    void Push() { ++_level; }
    void Pop();
    void Load(const QRTRep* rep);
    void LoadAll(const QRTInternal::RepChain& reps); ///< at once

    void Load(int subElement); ///< -1: none
    void Load(const QRTList<int>& subElements);
    int GetCurrentSubElement() const { return _subElement; }
    int HasSubElement() const { return _subElement != NoSubElement; }

    int GetId() const { return _common->id; } ///< number of the piece in its primitive, from 1 on; 0: it is one piece
    void SetId(int id) { _common.Set(&Common::id, id); }
    int GetPriority() const { return _common->priority; } ///< points, lines and faces have one each; smaller is better
    void SetPriority(int priority) { _common.Set(&Common::priority, priority); }
    int GetZBuffer() const { return _common->zBuffer; } ///< 0: it lies over the picture, at no depth
    void SetZBuffer(int zBuffer) { _common.Set(&Common::zBuffer, zBuffer); }
    int GetLayer() const { return _common->layer; } ///< of its view: larger ones lie over smaller ones in the window
    void SetLayer(int layer) { _common.Set(&Common::layer, layer); }
    bool IsSeenThrough() const { return _common->isSeenThrough; }
    void SetSeenThrough(bool on) { _common.Set(&Common::isSeenThrough, on); }
    bool IsRound() const { return _common->isRound; } ///< true on cylinders and pipes
    void SetRound(bool on) { _common.Set(&Common::isRound, on); }
    bool IsStanding() const { return _common->isStanding; } ///< true on texts and images that face the eye
    void SetStanding(bool on) { _common.Set(&Common::isStanding, on); }
    float GetDeep() const { return _depth; } ///< from 0, nearest to the eye, to 1
    void SetDeep(float depth) { _depth = depth; }
    float GetDimension() const { return _common->dimension; } ///< 0: a point was hit, 1: a line, 2: a face
    void SetDimension(float dimension) { _common.Set(&Common::dimension, dimension); }

    float GetPrecedence() const
    {
        return _common->precedence;
    } ///< of a line among others in its place, see LinePrecedence
    void SetPrecedence(float precedence) { _common.Set(&Common::precedence, precedence); }
    int GetThickness() const { return _common->thickness; } ///< of a line: the index of its look
    void SetThickness(int thickness) { _common.Set(&Common::thickness, thickness); }

    const QRTMathPointf& GetIntersection() const { return _intersection; }
    void SetIntersection(const QRTMathPointf& point) { _intersection = point; }
    const QRTMathDirectionf& GetNormal() const { return _normal; } ///< the triangle's, a round face's by QRTPickNormal
    const QRTMathDirectionf& GetTangent() const { return _common->tangent ? *_common->tangent : _normal; }
    void SetNormal(const QRTMathDirectionf& normal);
    void SetTangent(const QRTMathDirectionf& tangent);
    void SetDirection(const QRTMathDirectionf& direction); ///< normal and tangent

    const QRT4x4Matrix& GetMatrix() const { return _matrix.Get(); } ///< leads from the part to the world
    void SetMatrix(const QRT4x4Matrix& matrix) { _matrix.Set(matrix); }
    const QRT3x3Matrix& Get2DMatrix() const;
    void SetMatrix(const QRT3x3Matrix& matrix);

    void SetPassing(const QRTMathPointf& point) { _common.Set(&Common::passing, point); }

    QRTMathPointf GetGlobalIntersection() const;
    /// Where a line passes the cursor, which its hit may tell an end beside. Or the point at which a text or an image stands.
    QRTMathPointf GetGlobalPassing() const;
    QRTMathDirectionf GetGlobalNormal() const;
    QRTRep* GetTopRep() const { return (*this)[0]; } ///< null: it has ended, or nothing was hit

private:
    static constexpr int NoSubElement = -1;
    /// Of most hits of a pick.
    struct Common
    {
        QRTRef<QRT3x3Matrix> matrix2D;            // null: the identity
        std::optional<QRTMathDirectionf> tangent; // none: it is the normal
        float dimension = 0, precedence = 0;
        QRTMathPointf passing;
        int zBuffer = 0, id = 0, priority = 11, thickness = 1, layer = 0;
        bool isSeenThrough = false, isRound = false, isStanding = false;
    };
    bool IsIn2D() const { return _common->matrix2D && GetMatrix().IsIdentity(); }

    // A million hits stand side by side, so that nothing lies idle between the members.
    int _level = -1; // place of the next rep that is loaded
    QRTMathPointf _intersection{0, 0, 0};
    QRTMathDirectionf _normal;
    float _depth = 1;
    QRTInternal::SharedValue<Common> _common;
    [[no_unique_address]] QRTInternal::SharedMatrix _matrix;
    int _subElement = NoSubElement;
};
