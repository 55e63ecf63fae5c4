#pragma once

#include "foundation/QRTRender.h"

#include <array>
#include <memory>

class QRT3DBoundingGP;

/// Meets the scene with a sphere round the eye, and tells how to push it out of what it enters. It looks at the surfaces
/// near the eye alone, and remembers 30 contacts at most.
class QRTCollisionRender : public QRTRender
{
    QRTDeclareClass(QRTCollisionRender, QRTRender)
public:
    using QRTRender::DrawPrimitiveSet;
    using QRTRender::DrawRepresentation;
    using QRTRender::IsDrawable;
    using QRTRender::IsInside;
    using QRTRender::IsToSmall;
    using QRTRender::PushMatrix;

    explicit QRTCollisionRender(const QRTSupport& support);
    QRTCollisionRender(const QRTCollisionRender& other);

    void SetRadius(float radius) { _radius = radius; }
    void SetEyeMatrix(QRT4x4Matrix matrix); ///< camera to model

    /// Answers the number of contacts. `response` becomes their mean, weighted by the area of each, and divided by `divisor`.
    int ComputeResponse(float divisor, QRTMathVectorf& response) const;
    /// The part of the move that leads no further into any contact.
    QRTMathVectorf GetFreePart(const QRTMathVectorf& move) const;

    void DrawRepresentation(QRTRep& rep) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; } // wherever the eye looks
    int IsInside(const QRT3DBoundingSphere&) override { return 0; }  // each rep is asked whether it is near
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override;

private:
    struct Contact
    {
        QRTMathVector push;
        float area = 0;
    };

    bool IsFull() const { return _contactCount == static_cast<int>(_contacts.size()); }
    void MeetRoundShape(const QRT3DBoundingGP& shape);
    bool IsNear(const QRTMathPointf& center, float radius) const;
    void Meet(const QRTMathPointf& c, const QRTMathPointf& a, const QRTMathPointf& b);

    QRTRep* _bag = nullptr; // the last one that was entered
    QRTMathPointf _eye;
    float _radius = 0.1f;
    QRT4x4Matrix _matrix; // of what is drawn now, to the model
    QRT4x4Matrix _eyeMatrix;
    int _contactCount = 0;
    std::array<Contact, 30> _contacts;
};
