/*
 * Makes what is drawn behind a scene: a colour, a sky, an image, a cube of six images, an effect,
 * a sun, and the edge of the ground. The Build functions at the end choose a subclass by the type
 * in the data; its constructor hands over materials with SetMaterial and geometry with SetData,
 * which keeps bare pointers. The sky and the sun set the parameters of their effects in
 * UpdateBeforeDraw. Where GetGlowBackground is overridden, it makes a second object of the same
 * class on the first call and keeps it.
 */
#include "environments/BuildBackgrounds.h"

#include "environments/QRTVisInfiniteBackground.h"
#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"
#include "environments/QRTVisInfinitePlane.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "mathematics/QRTMathConstants.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

// --- What all backgrounds have ---------------------------------------------------------------------------------------

const float QRTVisInfiniteBackground::_defaultVertices[24] = {-1, -1, -1, -1, 1, -1, 1, 1, -1, 1, -1, -1,
                                                              -1, -1, 1,  -1, 1, 1,  1, 1, 1,  1, -1, 1};
// One strip round the box: four indices for the bottom at z = -1, ten for the sides, four for the
// top. Repeating 3 and 7 gives triangles without area, which lead from one part to the next.
// EndAtHorizon relies on the bottom being first.
const unsigned QRTVisInfiniteBackground::_defaultIndex[18] = {1, 0, 2, 3, 3, 7, 2, 6, 1, 5, 0, 4, 3, 7, 7, 4, 6, 5};

/// Whole before anybody holds it: one that changes its kind would have all parts packed anew.
HeldMaterial QRTVisInfiniteBackground::CreateMaterial(QRTTexturePixelImage* texture, float transparency)
{
    // The texture may be null: a background of one colour has none. Clamping keeps the filter from
    // mixing in pixels of the opposite edge.
    auto* const material = new QRTGraphicMaterial(texture, QRTTextureReplaceAll, QRTTextureLinear, QRTTextureTrilinear,
                                                  QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp);
    material->SetMaterialPropertiesActivation(1);
    material->SetCoefficient(QRTTransparency, transparency);
    return HeldMaterial(material);
}

// An index past the end is ignored without a word.
void QRTVisInfiniteBackground::SetMaterial(unsigned i, const HeldMaterial& material)
{
    if (i < _materials.size())
        _materials[i] = material;
}

// Nothing is copied: the arrays must live as long as the background, so callers pass static arrays
// or their own members. The size counts indices or, where these are null, vertices: 14 indices for
// the upper box of EndAtHorizon, 24 vertices for the cube.
void QRTVisInfiniteBackground::SetData(unsigned size, const unsigned* indices, const float* vertices,
                                       const float* colors, const float* textureCoordinates)
{
    _size = size;
    _indices = indices;
    _vertices = vertices;
    _colors = colors;
    _textureCoordinates = textureCoordinates;
}

/// The shortest way: for models with y up it is the usual one.
void QRTVisInfiniteBackground::StandUp(unsigned vertexCount, const QRTMathVectorf& up)
{
    // If up has length 1, the length of this axis is the sine of the angle from z to up, and up.z
    // is its cosine. So the loop can turn the points without working out an angle.
    const QRTMathVectorf axis = QRTMathVectorf(0, 0, 1) ^ up;
    const float rest = 1 + up.z;
    // Up is z already, so _vertices goes on pointing to the array it was given.
    if (axis.SquaredLength() == 0 && up.z > 0)
        return;
    // Filled apart from _turnedVertices, since after an earlier call _vertices points into that
    // one and is still read here.
    std::vector<float> turned;
    for (unsigned i = 0; i < vertexCount; ++i) {
        const QRTMathVectorf from(_vertices[3 * i], _vertices[3 * i + 1], _vertices[3 * i + 2]), side = axis ^ from;
        // For up = (0, 1, 0) the axis is (-1, 0, 0) and rest is 1: the point (0, 0, 1) gets (0, 1,
        // 0) and (0, 0, -1) added and ends at (0, 1, 0). With up close to (0, 0, -1) the division
        // would blow up, so a half turn round x takes its place.
        const QRTMathVectorf to =
            rest > 1e-6f ? from + side + (1 / rest) * (axis ^ side) : QRTMathVectorf(from.x, -from.y, -from.z);
        turned.insert(turned.end(), {to.x, to.y, to.z});
    }
    _turnedVertices = std::move(turned);
    _vertices = _turnedVertices.data();
}

// Works once: afterwards _vertices is no longer the default array, so a later call returns early,
// even with another up. A framed sun has vertices of its own and is left alone for the same
// reason.
void QRTVisInfiniteBackground::EndAtHorizon(const QRTMathVectorf& up)
{
    // At a distance of 1 this is about half a degree, so the walls reach a little past the horizon
    // instead of ending right on it.
    constexpr float Below = -0.01f;
    constexpr unsigned Bottom = 4; // comes first in the strip
    static constexpr float upperHalf[] = {-1, -1, Below, -1, 1, Below, 1, 1, Below, 1, -1, Below,
                                          -1, -1, 1,     -1, 1, 1,     1, 1, 1,     1, -1, 1};
    if (_type != Effect || _vertices != _defaultVertices)
        return;
    // Without the first four indices 14 are left, for the walls and the top. The vertices are
    // static because SetData keeps the pointer.
    SetData(static_cast<unsigned>(std::size(_defaultIndex)) - Bottom, _defaultIndex + Bottom, upperHalf, nullptr,
            nullptr);
    StandUp(static_cast<unsigned>(std::size(upperHalf)) / 3, up);
}

namespace {

constexpr float ShareOfGlow = 0.2f; // of the opacity of a background

/// One of its own: its parameters are set before each picture, and others may draw theirs meanwhile. Null: there are no
/// effects here.
HeldMaterial FindEffect(const char* file)
{
    // No cache, no entry and an entry that is not a shader all give the same empty handle, so
    // callers test that alone. A sky then makes a dome, and a sun sets no parameters.
    QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
    const HeldMaterial found = HeldMaterial::Take(cache ? cache->GetShader(QRTString(file), 1) : nullptr);
    return found && found->IsShader() ? found : HeldMaterial();
}

InUse<QRTTexturePixelImage> FindTexture(const QRTString& file)
{
    QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
    return InUse<QRTTexturePixelImage>::Take(cache ? cache->GetTexture(file) : nullptr);
}

// Colour parameters carry plain vectors too: directions and the cosines of the sun go this way.
void Set(const HeldMaterial& effect, const char* parameter, float x, float y, float z, float w)
{
    effect->setParameterColor(effect->getParameter(parameter), x, y, z, w);
}

void Set(const HeldMaterial& effect, const char* parameter, const QRTVisColorf& color)
{
    Set(effect, parameter, color.Red(), color.Green(), color.Blue(), color.Alpha());
}

/// Any direction at a right angle to this one.
QRTMathVectorf GetSide(const QRTMathVectorf& direction)
{
    // A cross product with a nearly parallel axis would be too short to normalise. In a unit
    // vector with |x| of at least 0.5, |y| is at most 0.87, so the y axis will do. For (0, 0, 1)
    // the x axis is taken, and the side is (0, -1, 0).
    QRTMathVectorf side =
        std::abs(direction.x) < 0.5f ? QRTMathVectorf(1, 0, 0) ^ direction : QRTMathVectorf(0, 1, 0) ^ direction;
    side.Normalize();
    return side;
}

/// Rings round an axis, from its lower end upwards, as one strip.
struct Dome
{
    static constexpr unsigned Sides = 24;
    // SetData gets pointers into these vectors, so all rings must be added before it is called:
    // another one could move the storage.
    std::vector<unsigned> indices;
    std::vector<float> vertices, colors;

    // Up must have length 1, or the points leave the unit sphere. _north is made from _east, so
    // _east has to be declared before it.
    explicit Dome(const QRTMathVectorf& up) : _up(up), _east(GetSide(up)), _north(up ^ _east) {}
    /// So far above the horizon, as an angle.
    void AddRing(double height, float red, float green, float blue, float alpha)
    {
        // One point more than there are sides: the last lies on the first and closes the ring.
        for (unsigned side = 0; side <= Sides; ++side) {
            const double turn = side * 2 * QRTPI / Sides;
            const QRTMathVectorf point =
                static_cast<float>(std::cos(height)) *
                    (static_cast<float>(std::cos(turn)) * _east + static_cast<float>(std::sin(turn)) * _north) +
                static_cast<float>(std::sin(height)) * _up;
            vertices.insert(vertices.end(), {point.x, point.y, point.z});
            colors.insert(colors.end(), {red, green, blue, alpha});
        }
        // The first ring has nothing below it to join and adds points alone. For the second, first
        // is 25 and below is 0, and the strip goes 0, 0, 25, 1, 26 and so on to 24, 49, 49.
        const auto first = static_cast<unsigned>(vertices.size() / 3) - (Sides + 1);
        if (first == 0)
            return;
        const unsigned below = first - (Sides + 1);
        // A ring adds 1 + 50 + 1 = 52 indices. The number is even, so the triangles of the next
        // ring keep the same winding.
        indices.push_back(below); // twice, and the last one too: what joins two rings has no area
        for (unsigned side = 0; side <= Sides; ++side)
            indices.insert(indices.end(), {below + side, first + side});
        indices.push_back(indices.back());
    }

private:
    const QRTMathVectorf _up, _east, _north;
};

// --- One colour ------------------------------------------------------------------------------------------------------

class QRTVisColorInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    explicit QRTVisColorInfiniteBackground(const QRTVisColorf& color)
        : QRTVisInfiniteBackground(OneColor), _color(color)
    {
        // Materials take transparency, while colours give opacity: an alpha of 0.8 becomes 0.2.
        const HeldMaterial material = CreateMaterial(nullptr, 1 - color.Alpha());
        material->SetColor(QRTDiffuseColor, color.Red(), color.Green(), color.Blue());
        SetMaterial(0, material);
    }
    // Made on demand: the glow is of the same class, so making it in the constructor would go on
    // without end. _glow keeps the returned object alive. An alpha of 0.5 becomes 0.1.
    QRTVisInfiniteBackground* GetGlowBackground() override
    {
        if (!_glow)
            _glow = QRTMake<QRTVisColorInfiniteBackground>(
                QRTVisColorf(_color.Red(), _color.Green(), _color.Blue(), _color.Alpha() * ShareOfGlow));
        return _glow.Get();
    }

private:
    const QRTVisColorf _color;
    QRTRef<QRTVisColorInfiniteBackground> _glow;
};

// --- Skies -----------------------------------------------------------------------------------------------------------

/// Without effects it is a dome whose vertices have the colours of the effect.
class QRTVisSkyInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    QRTVisSkyInfiniteBackground(const QRTMathDirectionf& down, const QRTVisSkyEnvData& sky)
        : QRTVisInfiniteBackground(ColoredStrip), _down(down), _sky(sky), _dome(-QRTMathVectorf(down))
    {
        const char* const files[] = {"shaderInfiniteEnv.fx", "shaderInfinite2Env.fx", "shaderInfinite3Env.fx"};
        // Types 2 and 3 have files of their own, and any other takes the first. GetShareOfSky
        // makes the same choice for the dome.
        _effect = FindEffect(files[sky._skyLineType == 2 || sky._skyLineType == 3 ? sky._skyLineType - 1 : 0]);
        if (_effect)
            UseEffect(_effect);
        else
            MakeDome();
    }
    void UpdateBeforeDraw() override
    {
        if (!_effect)
            return;
        // The sky line ratio is a percentage, and the effect gets its inverse: 50 becomes 2.
        const float ratio = 1 / (_sky._skyLineRatio * 0.01f), intensity = _sky._skyIntensity;
        Set(_effect, "Ground", _down.x, _down.y, _down.z, 0);
        _effect->setParameterFloat(_effect->getParameter("SkyLineRatio"), ratio);
        _effect->setParameterFloat(_effect->getParameter("SkyIntensity"), intensity);
        Set(_effect, "ColSky", QRTVisColorf(_sky._color));
        Set(_effect, "ColSkyMin", QRTVisColorf(_sky._skyLineCol));
    }
    QRTVisInfiniteBackground* GetGlowBackground() override
    {
        if (!_glow) {
            QRTVisSkyEnvData glow;
            // Alpha is cut down to a whole number: 128 gives 25.6 and ends as 25.
            const auto weaken = [](QRTVisColor color) {
                color.SetAlpha(static_cast<int>(color.Alpha() * ShareOfGlow));
                return color;
            };
            glow._color = weaken(_sky._color);
            glow._skyLineCol = weaken(_sky._skyLineCol);
            _glow = QRTMake<QRTVisSkyInfiniteBackground>(_down, glow);
        }
        return _glow.Get();
    }

private:
    /// How much of the sky's own colour there is at a height of 0 … 1 of the way up.
    float GetShareOfSky(float height) const
    {
        enum Rise : std::uint32_t { Evenly = 2, Quickly = 3 };
        // The full colour of the sky is reached at _skyLineRatio percent of the way up; at the
        // horizon and below there is none of it. The lower bound keeps a ratio of 0 from dividing
        // by zero. With a ratio of 50, a height of 0.125 is a part of 0.25, and the share is 0.25
        // evenly, 0.4375 quickly and about 0.156 otherwise.
        const float part = std::clamp(height / std::max(_sky._skyLineRatio * 0.01f, 1e-3f), 0.f, 1.f);
        return _sky._skyLineType == Evenly    ? part
               : _sky._skyLineType == Quickly ? 1 - (1 - part) * (1 - part)
                                              : part * part * (3 - 2 * part);
    }

    void MakeDome()
    {
        constexpr int Steps = 24;
        const QRTVisColorf high(_sky._color), low(_sky._skyLineCol);
        // Ring -1 is the point straight down and ring 0 the horizon. Both have a share of 0, so
        // everything between them has the colour of the sky line. 24 steps of 3.75° lead on to the
        // top, which makes 26 rings with 650 vertices and 25 × 52 = 1300 indices.
        for (int ring = -1; ring <= Steps; ++ring) {
            const float height = ring < 0 ? -1 : static_cast<float>(ring) / Steps;
            const float share = GetShareOfSky(height), light = _sky._skyIntensity;
            const auto mix = [&](float from, float to) { return from + share * (to - from); };
            // Intensity scales the colour and leaves the opacity alone, or a dim sky would let
            // more show through.
            _dome.AddRing(height * QRTPI / 2, mix(low.Red(), high.Red()) * light,
                          mix(low.Green(), high.Green()) * light, mix(low.Blue(), high.Blue()) * light,
                          mix(low.Alpha(), high.Alpha()));
        }
        SetData(static_cast<unsigned>(_dome.indices.size()), _dome.indices.data(), _dome.vertices.data(),
                _dome.colors.data(), nullptr);
    }

    const QRTMathDirectionf _down;
    const QRTVisSkyEnvData _sky;
    HeldMaterial _effect;
    // A member, since the base keeps pointers into its vectors.
    Dome _dome;
    QRTRef<QRTVisSkyInfiniteBackground> _glow;
};

// --- Effects and images ----------------------------------------------------------------------------------------------

class QRTVisShaderInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    QRTVisShaderInfiniteBackground(const HeldMaterial& effect, float opacity) : QRTVisInfiniteBackground(Effect)
    {
        if (!effect)
            return;
        // A copy, so that setting the transparency leaves the caller's material as it was.
        auto* const material = new QRTGraphicMaterial(*effect.Get());
        material->SetCoefficient(QRTTransparency, 1 - opacity);
        SetMaterial(0, HeldMaterial(material));
    }
};

class QRTVisImageInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    QRTVisImageInfiniteBackground(const InUse<QRTTexturePixelImage>& image, float opacity)
        : QRTVisInfiniteBackground(Image)
    {
        // Corners in the order of a strip, two on the left and then two on the right, each with
        // its place in the image.
        static constexpr float quad[] = {-1, -1, 0, -1, 1, 0, 1, -1, 0, 1, 1, 0},
                               coordinates[] = {0, 0, 0, 1, 1, 0, 1, 1};
        SetMaterial(0, CreateMaterial(image.Get(), 1 - opacity));
        SetData(4, nullptr, quad, nullptr, coordinates);
    }
};

class QRTVisCubeInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    using Images = std::array<InUse<QRTTexturePixelImage>, 6>;

    QRTVisCubeInfiniteBackground(const Images& images, float opacity, const QRTMathVectorf& up)
        : QRTVisInfiniteBackground(SixFaces)
    {
        int width = 0, height = 0;
        // The first image with a size speaks for all six. A missing one still gets a material,
        // without a texture, so that material and face keep the same number.
        for (unsigned i = 0; i < images.size(); ++i) {
            if ((width == 0 || height == 0) && images[i])
                images[i]->GetSize(width, height);
            SetMaterial(i, CreateMaterial(images[i].Get(), 1 - opacity));
        }
        if (width == 0 || height == 0)
            return;
        // Neighbours meet in the middle of their outermost pixels.
        const float a = 1 / static_cast<float>(width), b = 1 - a;
        // Faces 3 and 5 list their corners upwards first, the other two sides along the horizon
        // first. The turned coordinates make up for this, so that u grows to the right on all four
        // sides when seen from inside.
        const float usual[] = {a, a, b, a, a, b, b, b}, turned[] = {b, a, b, b, a, a, a, b};
        for (unsigned face = 0; face < images.size(); ++face)
            std::copy_n(face == 3 || face == 5 ? turned : usual, 8, _coordinates + 8 * face);
        // Four vertices for each image in turn: top, bottom, then the sides x = -1, x = 1, y = 1
        // and y = -1, with z still up.
        static constexpr float faces[] = {-1, -1, 1,  -1, 1,  1,  1,  -1, 1,  1,  1,  1,  -1, -1, -1, 1,  -1, -1,
                                          -1, 1,  -1, 1,  1,  -1, -1, -1, -1, -1, 1,  -1, -1, -1, 1,  -1, 1,  1,
                                          1,  -1, -1, 1,  -1, 1,  1,  1,  -1, 1,  1,  1,  -1, 1,  -1, 1,  1,  -1,
                                          -1, 1,  1,  1,  1,  1,  -1, -1, -1, -1, -1, 1,  1,  -1, -1, 1,  -1, 1};
        SetData(24, nullptr, faces, nullptr, _coordinates);
        // Has to follow SetData: it reads the vertices set there and puts a turned copy in their
        // place.
        StandUp(24, up);
    }

private:
    // Six faces of four corners with two numbers each.
    float _coordinates[48] = {};
};

// --- Suns ------------------------------------------------------------------------------------------------------------

class QRTVisLightInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    QRTVisLightInfiniteBackground(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground)
        : QRTVisInfiniteBackground(Effect), _light(light), _ground(ground)
    {
        // The ground must be active and the light must ask for it, or the simpler effect is used.
        const bool isWithGround = ground._activation && light._influencedByPlane;
        _effect = FindEffect(isWithGround ? "shaderInfiniteLightWithPlaneEnv.fx" : "shaderInfiniteLightEnv.fx");
        SetMaterial(0, _effect);
        FrameSun();
    }
    void UpdateBeforeDraw() override
    {
        if (!_effect)
            return;
        // Angles are whole openings in degrees, and half of one is measured from the middle: 60
        // becomes cos 30° = 0.866. In SolSize the halo comes first, then the sun.
        const auto getCosine = [](float angle) {
            return static_cast<float>(std::cos(angle * 0.5 * QRTDegreeToRadian));
        };
        const QRTMathDirectionf &up = _ground._normal, &shining = _light._direction;
        Set(_effect, "Ground", up.x, up.y, up.z, 0);
        Set(_effect, "SolDir", shining.x, shining.y, shining.z, 0);
        Set(_effect, "SolSize", getCosine(_light.sun._angleHalo), getCosine(_light.sun._angle), 0, 0);
        Set(_effect, "ColSol", QRTVisColorf(_light._color));
        Set(_effect, "ColHalo", QRTVisColorf(_light.sun._colHalo));
    }
    /// The sun itself, and a little of its halo, or all of that would be as white as the sun.
    QRTVisInfiniteBackground* GetGlowBackground() override
    {
        if (!_glow) {
            QRTVisLightEnvExtendedData glow = _light;
            glow.sun._colHalo.SetAlpha(static_cast<int>(glow.sun._colHalo.Alpha() * ShareOfGlow));
            _glow = QRTMake<QRTVisLightInfiniteBackground>(glow, _ground);
        }
        return _glow.Get();
    }

private:
    /// A square round the sun and its halo; very large ones keep the whole sky.
    void FrameSun()
    {
        // Tangents grow without limit towards 180°. At 150° half the square would be 3.9 wide
        // already, so from there on the geometry of the base stays.
        constexpr float Widest = 150, Margin = 1.05f;
        const float angle = std::max(_light.sun._angle, _light.sun._angleHalo);
        // Put as a negation so that an angle that is not a number returns here too.
        if (!(angle < Widest))
            return;
        // The sun is seen against the direction of its light. The square lies at a distance of 1,
        // where half its width is the tangent of half the angle: 60° gives 0.577, and 0.606 with
        // the margin.
        const QRTMathVectorf middle = -QRTMathVectorf(_light._direction), right = GetSide(middle), up = middle ^ right;
        const auto half = static_cast<float>(std::tan(angle * 0.5 * QRTDegreeToRadian)) * Margin;
        float* place = _vertices;
        for (const float x : {-half, half})
            for (const float y : {-half, half}) {
                const QRTMathVectorf corner = middle + x * right + y * up;
                // copy_n returns the place after the last number, where the next corner goes.
                place = std::copy_n(corner.Data(), 3, place);
            }
        static constexpr unsigned strip[] = {0, 1, 2, 3};
        SetData(4, strip, _vertices, nullptr, nullptr);
    }

    const QRTVisLightEnvExtendedData _light;
    const QRTVisPlaneEnvData _ground;
    HeldMaterial _effect;
    // Hides the pointer of the same name in the base, which SetData points at this array.
    float _vertices[12];
    QRTRef<QRTVisLightInfiniteBackground> _glow;
};

// --- Where the ground ends -------------------------------------------------------------------------------------------

/// Goes on below the horizon in the ground's outer colour, and fades out above it like haze: a line there would cut the view in
/// two. No glow of a sky comes through it.
class QRTVisGroundInfiniteBackground : public QRTVisInfiniteBackground
{
public:
    QRTVisGroundInfiniteBackground(const QRTMathVectorf& up, const QRTVisColorf& color, double height)
        : QRTVisInfiniteBackground(ColoredStrip), _up(up), _color(color), _height(height), _dome(up)
    {
        constexpr int Steps = 6;
        const auto add = [&](double angle, float share) {
            _dome.AddRing(angle, color.Red(), color.Green(), color.Blue(), color.Alpha() * share);
        };
        // Full colour from straight down to the horizon, where step 0 has a share of 1 again, so
        // no edge shows there. Above, the share falls smoothly: 0.5 at step 3, 0 at step 6. With a
        // height of 0 these rings coincide, and the colour simply ends at the horizon.
        add(-QRTPI / 2, 1);
        for (int step = 0; step <= Steps; ++step) {
            const float part = static_cast<float>(step) / Steps;
            add(height * part, 1 - part * part * (3 - 2 * part));
        }
        SetData(static_cast<unsigned>(_dome.indices.size()), _dome.indices.data(), _dome.vertices.data(),
                _dome.colors.data(), nullptr);
    }
    QRTVisInfiniteBackground* GetGlowBackground() override
    {
        // Black of the same opacity adds no light and covers the glow behind it as much as the
        // ground covers the sky.
        if (!_glow)
            _glow = QRTMake<QRTVisGroundInfiniteBackground>(_up, QRTVisColorf(0, 0, 0, _color.Alpha()), _height);
        return _glow.Get();
    }

private:
    const QRTMathVectorf _up;
    const QRTVisColorf _color;
    const double _height; // of the haze, as an angle
    Dome _dome;
    QRTRef<QRTVisGroundInfiniteBackground> _glow;
};

} // namespace

QRTVisInfiniteBackground* QRTInternal::BuildBackground(const QRTVisBackgroundEnvExtendedData& background,
                                                       const QRTMathVectorf& up)
{
    // The alpha of the colour counts for images and effects too; a sky has its opacity in its own
    // colours.
    const float opacity = QRTVisColorf(background._color).Alpha();
    switch (background.type) {
    case QRTVisBasicBackground:
        return new QRTVisColorInfiniteBackground(QRTVisColorf(background._color));
    case QRTVisImagesBackground:
        return new QRTVisCubeInfiniteBackground(background.images, opacity, up);
    case QRTVisSkyBackground:
        return new QRTVisSkyInfiniteBackground(background._direction, background.sky);
    case QRTVisTexturedBackground: {
        QRTVisCubeInfiniteBackground::Images images;
        // One image for each name, in the order of the faces, with room for six. A file that is
        // not found leaves null, and its face goes without a texture.
        std::ranges::transform(background.files._textureFiles, images.begin(), FindTexture);
        return new QRTVisCubeInfiniteBackground(images, opacity, up);
    }
    case QRTVisShaderBackground:
        return new QRTVisShaderInfiniteBackground(background.material, opacity);
    case QRTVisTextured2DBackground:
        return new QRTVisImageInfiniteBackground(FindTexture(background.image._textureFile), opacity);
    }
    return nullptr;
}

QRTVisInfiniteBackground* QRTInternal::BuildLightBackground(const QRTVisLightEnvExtendedData& light,
                                                            const QRTVisPlaneEnvData& ground)
{
    const bool isSeen = light.type == QRTVisSun && light.sun._visuActivation;
    return isSeen ? new QRTVisLightInfiniteBackground(light, ground) : nullptr;
}

QRTVisInfiniteBackground* QRTInternal::BuildGroundBackground(const QRTVisInfinitePlane& plane,
                                                             const QRTVisPlaneEnvData& ground)
{
    // A fading of 10 gives a haze 3° high, handed on in radians.
    constexpr double DegreesOfStep = 0.3;
    return new QRTVisGroundInfiniteBackground(ground._normal, plane.GetPlaneColor(1),
                                              ground._skyLineFading * DegreesOfStep * QRTDegreeToRadian);
}
