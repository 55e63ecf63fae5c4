/*
 * Sets how reps look through colours, transparency, materials and textures. Paint and Fade write
 * graphic attributes together with the inheritance that carries them to what hangs below.
 * MakeLabel and PaintValues give faces texture coordinates and then attach a material through
 * ShowMaterial, whereas MakeChrome and MakeGlow leave attaching to the caller. The textures of
 * PaintValues, MakeChrome and MakeGlow are computed here as bytes and pass through MakeMaterial.
 */
#include "looks.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>

namespace {

// rgb must hold 3 * width * height bytes, as only its pointer is handed on, without its size.
QRTGraphicMaterial* MakeMaterial(int width, int height, const std::vector<unsigned char>& rgb,
                                 QRTTextureFunction function, QRTMappingFunction mapping)
{
    return new QRTGraphicMaterial(new QRTTexturePixelImage(width, height, QRTPixelsRGB, rgb.data()), function,
                                  QRTTextureLinear, QRTTextureTrilinear, mapping, QRTTextureClamp, QRTTextureClamp);
}

void ShowMaterial(QRTRep& part, QRTGraphicMaterial* material)
{
    part.SetGraphicMaterial(material);
    part.SetMaterialInheritance(1);
}

} // namespace

void Paint(QRTRep& part, Color color)
{
    const bool isClear = color.alpha < 255;
    part.SetColor(QRTGraphicAttributeSet::DirectColor);
    part.SetTransparentMode(isClear);
    part.SetColorRGBA(color.red, color.green, color.blue, color.alpha);
    part.SetInheritanceMode(QRTInheritance::ASMColor);
    // Ending the mode matters when a part that was clear is painted solid: its alpha would
    // otherwise still be inherited.
    part.SetInheritanceMode(isClear ? QRTInheritance::Alpha : QRTInheritance::End(QRTInheritance::Alpha));
}

void Fade(QRTRep& group, int alpha)
{
    const bool isFaded = alpha < 255;
    int red, green, blue;
    // The colours are read first because SetColorRGBA writes all four values, and only alpha is to
    // change.
    group.GetGraphicAttributeSet().GetColorRGBA(&red, &green, &blue, nullptr);
    group.SetTransparentMode(isFaded);
    group.SetColorRGBA(red, green, blue, alpha);
    group.SetInheritanceMode(isFaded ? QRTInheritance::Alpha : QRTInheritance::End(QRTInheritance::Alpha));
    group.SetViewMode(QRTViewMode::Shading, isFaded, 0);
    group.SetPickMode(isFaded);
}

QRT3DRep* MakeLabel(const QRTPixelImage& picture, const QRTMathPointf& corner, const QRTMathVectorf& right,
                    const QRTMathVectorf& up, float modelSize, float radius)
{
    const float width = right.Length(), lift = modelSize / (radius > 0 ? 1000 : 10000);
    // right and up must have a length and must not be parallel, or these divisions have 0 below
    // the line.
    const QRTMathVectorf along = right / width, outwards = (right ^ up) / (right ^ up).Length();
    // A step turns by no more than about 0.05 radians. A width of 5 round a radius of 8 is 0.625
    // radians, which makes 13 steps.
    const int steps = radius > 0 ? 1 + static_cast<int>(width / radius / 0.05f) : 1;
    Face face;
    std::vector<float> coordinates;
    for (int step = 0; step <= steps; ++step) {
        // The angle is arc length over radius, so the picture keeps its width when measured along
        // the curve.
        const float part = static_cast<float>(step) / steps, angle = radius > 0 ? width * part / radius : 0;
        const QRTMathVectorf normal = outwards * std::cos(angle) + along * std::sin(angle);
        // The axis lies one radius below the corner, against outwards. At angle 0 the normal
        // equals outwards, and the foot is the corner itself.
        const QRTMathPointf foot = radius > 0 ? corner + (normal - outwards) * radius : corner + right * part;
        for (const float height : {0.f, 1.f}) {
            face.points.push_back(foot + normal * lift + up * height);
            face.normals.push_back(normal);
            coordinates.insert(coordinates.end(), {part, height});
        }
        // Each step adds a lower and an upper point, so the strip needs the step before it: step 1
        // gives 0, 2, 3 and 0, 3, 1.
        if (step > 0)
            for (const int place : {-2, 0, 1, -2, 1, -1})
                face.triangles.push_back(2 * step + place);
    }
    // White, so that the modulating texture keeps its own colours.
    QRTSurfacicRep* const label = MakeBody({face}, {}, {255, 255, 255});
    label->GeomFace(0)->SetTextureCoordinates(coordinates.data(), 2, QRTViz3DFaceVertexBuffer::CopyTextures);
    ShowMaterial(*label,
                 new QRTGraphicMaterial(new QRTTexturePixelImage(picture), QRTTextureModulateAll, QRTTextureLinear,
                                        QRTTextureTrilinear, QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp));
    return label;
}

void PaintValues(QRTSurfacicRep& body, const std::function<float(const QRTMathPointf&)>& getValue)
{
    constexpr int Size = 64; // of the ramp: blue, green, yellow, red
    std::vector<unsigned char> ramp;
    for (int i = 0; i < Size; ++i) {
        // Runs from 0 to 4. A channel is full up to 1 away from its middle and gone from 2 on: at
        // 3 red and green are both full, which is yellow.
        const float place = 4.f * i / (Size - 1);
        for (const float middle : {4.f, 2.f, 0.f})
            ramp.push_back(static_cast<unsigned char>(255 * std::clamp(2 - std::abs(place - middle), 0.f, 1.f)));
    }
    body.SetEditMode(1);
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
        int allocated, floats;
        float* vertices;
        body.GeomFace(i)->GetVertices(&allocated, &vertices, &floats);
        std::vector<float> coordinates;
        // floats counts single numbers, three to a point, and each point gets one coordinate.
        // Values outside 0 to 1 take the colour at the nearer end.
        for (int place = 0; place < floats; place += 3)
            coordinates.push_back(
                std::clamp(getValue({vertices[place], vertices[place + 1], vertices[place + 2]}), 0.f, 1.f));
        body.GeomFace(i)->SetTextureCoordinates(coordinates.data(), 1, QRTViz3DFaceVertexBuffer::CopyTextures);
        QRTGraphicAttributeSet look;
        body.GetGeomFaceAttribut(i, look);
        look.SetColorRGBA(255, 255, 255, look.GetAlpha()); // the ramp alone tells the colour
        body.SetGeomFaceAttribut(i, look);
    }
    body.SetEditMode(0);
    ShowMaterial(body, MakeMaterial(Size, 1, ramp, QRTTextureModulate, QRTMappingOfPrimitive));
}

QRTGraphicMaterial* MakeChrome()
{
    constexpr int Size = 128; // of the surroundings in a polished ball: a light sky above a dark horizon
    std::vector<unsigned char> ball;
    for (int y = 0; y < Size; ++y) {
        const float height = 2.f * y / (Size - 1) - 1;
        // Brightness climbs from 0.05 at the first row to 0.45 just below the middle, drops to 0.3
        // there, and is full from a third of the way up.
        const float light = height < 0 ? 0.45f + 0.4f * height : 0.3f + 0.7f * std::min(1.f, 3 * height);
        ball.insert(ball.end(), 3 * Size, static_cast<unsigned char>(255 * light));
    }
    return MakeMaterial(Size, Size, ball, QRTTextureModulate, QRTMappingReflection);
}

QRTGraphicMaterial* MakeGlow(Color color)
{
    QRTGraphicMaterial* const glow =
        MakeMaterial(1, 1,
                     {static_cast<unsigned char>(color.red), static_cast<unsigned char>(color.green),
                      static_cast<unsigned char>(color.blue)},
                     QRTTextureReplace, QRTMappingInScene);
    // Ambient carries the whole colour while diffuse and specular are 0, so lamps add nothing. The
    // alpha of the colour isn't used.
    glow->SetColor(QRTAmbientColor, color.red / 255.f, color.green / 255.f, color.blue / 255.f);
    glow->SetColor(QRTDiffuseColor, 0, 0, 0);
    glow->SetColor(QRTSpecularColor, 0, 0, 0);
    glow->SetMaterialPropertiesActivation(1);
    return glow;
}
