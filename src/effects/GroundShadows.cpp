/*
 * Turns what stands between a light and the ground into a texture for each shadow of a ground
 * plane. DrawGroundShadows asks the ground whether there is work, holds the graphics context and
 * hands the shadows one by one to a ShadowPainter. That draws the scene in parallel projection
 * along the light, makes a mask of 0 and 255 from the depths, blurs it and stores it as the
 * opacity of the shadow's color. The size of the picture, the reach of the view and the matrix
 * given to the shadow depend on each other and must change together.
 */
#include "effects/GroundShadows.h"

#include "effects/LightPicture.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/QRTVisInfinitePlaneShadow.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>

namespace QRTInternal {

namespace {

/// Where all count alike sums run along, first down the columns: the radius costs nothing.
std::vector<std::uint8_t> BlurAlike(const std::vector<std::uint8_t>& mask, int size, int radius)
{
    std::vector<std::uint8_t> blurred(mask.size());
    // For each x the sum over the rows from y - radius to y + radius, as far as they exist. Moving
    // down a row adds one row and takes one away.
    std::vector<unsigned> columns(static_cast<std::size_t>(size));
    // With sign -1 the product becomes a huge unsigned number, and adding it wraps round to the
    // right sum, since the row was added before and no sum falls below 0.
    const auto add = [&](int row, int sign) {
        const std::uint8_t* const values = &mask[std::size_t(row) * size];
        for (int x = 0; x < size; ++x)
            columns[static_cast<std::size_t>(x)] += static_cast<unsigned>(sign * values[x]);
    };
    // The divisor is the full square at the border too, so pixels there become darker. With radius
    // 1 in a mask of 255 throughout, the middle stays 255 while a corner gets 4 * 255 / 9 = 113.
    const unsigned side = 2 * static_cast<unsigned>(radius) + 1;
    // One row short of the window of y = 0: the loop below adds row `radius` itself before it uses
    // the sums.
    for (int y = 0; y < std::min(radius, size); ++y)
        add(y, 1);
    for (int y = 0; y < size; ++y) {
        if (y + radius < size)
            add(y + radius, 1);
        if (y - radius > 0)
            add(y - radius - 1, -1);
        std::uint8_t* const row = &blurred[std::size_t(y) * size];
        unsigned sum = 0;
        // The same window again, now over the column sums: it starts one column short, and each x
        // adds the column entering on the right and drops the one that left.
        for (int x = 0; x < std::min(radius, size); ++x)
            sum += columns[static_cast<std::size_t>(x)];
        for (int x = 0; x < size; ++x) {
            sum += x + radius < size ? columns[static_cast<std::size_t>(x + radius)] : 0;
            sum -= x - radius > 0 ? columns[static_cast<std::size_t>(x - radius - 1)] : 0;
            row[x] = static_cast<std::uint8_t>(sum / (side * side));
        }
    }
    return blurred;
}

} // namespace

std::vector<std::uint8_t> BlurMask(const std::vector<std::uint8_t>& mask, int size, unsigned type, int radius)
{
    enum Type : unsigned { Alike = 0, Quickly = 2 };
    if (radius <= 0)
        return mask;
    if (type == Alike)
        return BlurAlike(mask, size, radius);
    // With radius 2 these are 1, 2/3 and 1/3, or 1, 4/9 and 1/9 for Quickly.
    std::vector<float> weights(static_cast<std::size_t>(radius) + 1, 1); // by the distance
    for (int k = 1; k <= radius; ++k) {
        const float weight = static_cast<float>(radius + 1 - k) / static_cast<float>(radius + 1);
        weights[static_cast<std::size_t>(k)] = type == Quickly ? weight * weight : weight;
    }
    // The loop counts each weight twice, once for either side, but the middle exists once. Radius
    // 2 gives -1 + 2 * (1 + 2/3 + 1/3) = 3.
    float sum = -weights[0];
    for (const float weight : weights)
        sum += 2 * weight;

    /// Along one line of values that lie `step` apart.
    const auto blurLine = [&](const float* from, float* to, std::ptrdiff_t step) {
        for (int i = 0; i < size; ++i) {
            float total = 0;
            for (int k = std::max(i - radius, 0); k <= std::min(i + radius, size - 1); ++k)
                total += weights[static_cast<std::size_t>(std::abs(k - i))] * from[k * step];
            to[i * step] = total / sum;
        }
    };
    // Rows first, then columns: a pixel thus counts with the product of its two weights, at the
    // cost of two lines instead of a square. Floats in between keep the rounding to the very end.
    // The second pass writes back into `values`, which is no longer needed as input.
    std::vector<float> values(mask.begin(), mask.end()), rows(mask.size());
    for (int y = 0; y < size; ++y)
        blurLine(&values[std::size_t(y) * size], &rows[std::size_t(y) * size], 1);
    for (int x = 0; x < size; ++x)
        blurLine(&rows[static_cast<std::size_t>(x)], &values[static_cast<std::size_t>(x)], size);
    std::vector<std::uint8_t> blurred(mask.size());
    std::ranges::transform(values, blurred.begin(), [](float value) {
        constexpr float Rounding = 1e-3f; // a sum of many may end just below a whole number
        return static_cast<std::uint8_t>(std::clamp(value + Rounding, 0.f, 255.f));
    });
    return blurred;
}

namespace {

/// Left, bottom, right and top of what isn't 0, with a pixel around it, where the sides of the picture have the length 1.
std::array<float, 4> FindPart(const std::vector<std::uint8_t>& picture, int size)
{
    // A picture of 0 throughout never moves these limits and so gives crossed ones: with size 4
    // left and bottom are 0.75, right and top 0.25.
    int left = size, bottom = size, right = 0, top = 0;
    for (int y = 0; y < size; ++y) {
        const auto row = picture.begin() + std::ptrdiff_t{y} * size, end = row + size;
        const auto isSeen = [](std::uint8_t value) { return value != 0; };
        const auto first = std::find_if(row, end, isSeen);
        if (first == end)
            continue;
        // The base of a reverse iterator lies one past the pixel found, so `right` is exclusive,
        // like `top`. In a picture of size 8 with pixels 2 to 4 seen, left is 2 and right is 5,
        // which become 1/8 and 6/8.
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isSeen).base();
        left = std::min(left, static_cast<int>(first - row));
        right = std::max(right, static_cast<int>(last - row));
        bottom = std::min(bottom, y);
        top = y + 1;
    }
    const auto share = [size](int pixel) {
        return std::clamp(static_cast<float>(pixel) / static_cast<float>(size), 0.f, 1.f);
    };
    return {share(left - 1), share(bottom - 1), share(right + 1), share(top + 1)};
}

class ShadowPainter
{
public:
    ShadowPainter(QRTSupport& support, const QRTFrameData& frame, const QRTVisInfinitePlane& ground,
                  l_QRTVisInfiniteEnvironment& environment)
        : _support(support),
          _frame(frame),
          _environment(environment),
          _center(ground.GetShadowCenter()),
          _radius(ground.GetShadowSize()),
          _right(ground.GetMainDir()),
          _up(QRTMathVectorf(ground.GetNormal()) ^ _right)
    {}

    void Draw(QRTVisInfinitePlaneShadow& shadow);

private:
    QRTRef<QRT3DViewpoint> MakeView(const QRTMathDirectionf& light, int size, float reach) const;
    std::vector<std::uint8_t> DrawMask(QRT3DViewpoint& view, LightPicture& picture) const;

    QRTSupport& _support;
    const QRTFrameData& _frame;
    l_QRTVisInfiniteEnvironment& _environment;
    const QRTMathPointf _center; // of what throws shadows
    const float _radius;
    // In this order, because the constructor computes _up from _right.
    const QRTMathVectorf _right, _up; // of the pictures: the ground's own directions
};

QRTRef<QRT3DViewpoint> ShadowPainter::MakeView(const QRTMathDirectionf& light, int size, float reach) const
{
    constexpr float Upright = 0.99f, GrowthOfReframe = 1.05f;
    // The list must not be empty; DrawGroundShadows checks that before it makes a painter.
    auto& main = static_cast<QRT3DViewpoint&>(*_frame.Get3DViewpointWithEffectList()[0]);
    const auto view = QRTMake<QRT3DViewpoint>();
    view->GetBag().AddChild(main.GetBag());
    view->SetShowSpace(main.IsShowSpace());
    view->SetMain3DViewpoint(1);
    view->BeginModification();
    view->SetProjectionType(QRTParallelProjection);
    // The eye stands two radii before the center, so the sphere of what throws shadows lies
    // between one and three radii ahead. An up direction along the line of sight would leave the
    // turn of the picture open, so within about 8 degrees of _up the ground's other direction
    // takes over.
    view->Set(_center - 2 * _radius * QRTMathVectorf(light), light,
              QRTMathDirectionf(std::abs(QRTMathVectorf(light) * _up) > Upright ? _right : _up));
    view->EndModification(0);
    const auto side = static_cast<float>(size);
    // The division makes up for the margin of Reframe, so that half a side of the picture is
    // `reach`. Draw builds its matrix on that.
    view->Reframe(side, side, _support.GetMMInSupportUnit(), _support.GetRatioWH(),
                  QRT3DBoundingSphere(_center, reach / GrowthOfReframe, 0));
    return view;
}

/// 255 where something stands between the light and the ground.
std::vector<std::uint8_t> ShadowPainter::DrawMask(QRT3DViewpoint& view, LightPicture& picture) const
{
    if (!picture.Begin())
        return {};
    picture.Draw(view, QRTDrawRender::GroundShadow, &_environment);
    const int size = picture.GetSize();
    // Read while `picture` still lives, since the support takes its pixels from there only so
    // long. An empty result means failure, unlike a mask of zeros, which means that nothing is in
    // the way.
    const auto depths = QRTRef<QRTPixelImage>::Take(_support.GrabPixelZImage(0, 0, size, size, nullptr, 0));
    const unsigned char* const pixels = depths ? depths->GetPixelsToRead() : nullptr;
    if (!pixels)
        return {};
    constexpr std::uint8_t Nothing = 255;
    std::vector<std::uint8_t> mask(pixels, pixels + std::size_t(size) * size);
    for (std::uint8_t& value : mask)
        value = value == Nothing ? 0 : 255;
    return mask;
}

void ShadowPainter::Draw(QRTVisInfinitePlaneShadow& shadow)
{
    LightPicture picture(_support, _frame, static_cast<int>(shadow.GetMapSize()));
    const int size = picture.GetSize();
    if (size < 1)
        return;
    // The picture leaves room for what the blur spreads.
    const int blur =
        std::min(static_cast<int>(shadow.GetBlurSize() * unsigned(size) / shadow.GetMapSize()), (size - 1) / 4);
    // The blur is given in pixels of the full map and shrinks with the picture: 64 of 1024 become
    // 32 of 512. The radius then has to fit into 512 - 2 * 32 = 448 pixels, so the view reaches
    // 512 / 448 of it. The limit of a quarter keeps the divisor above half the size.
    const float reach = _radius * static_cast<float>(size) / static_cast<float>(size - 2 * blur);
    const QRTRef<QRT3DViewpoint> view = MakeView(shadow.GetDirection(), size, reach);
    const std::vector<std::uint8_t> mask = DrawMask(*view, picture);
    if (mask.empty())
        return;

    // Takes points of the scene to the picture: _center goes to 0, a point `reach` to the right of
    // it to x = 0.5, and z grows towards the light. The picture thus runs from -0.5 to 0.5 here,
    // while FindPart counts from 0 to 1.
    const float scale = 0.5f / reach;
    const QRTMathVectorf right = scale * QRTMathVectorf(view->GetRightDirection()),
                         up = scale * QRTMathVectorf(view->GetUpDirection()),
                         towards = -scale * QRTMathVectorf(view->GetSightDirection()), middle(_center);
    shadow.SetMatrix(QRT4x4Matrix({right.x, up.x, towards.x}, {right.y, up.y, towards.y}, {right.z, up.z, towards.z},
                                  {-(middle * right), -(middle * up), -(middle * towards)}));
    // Readies the shadow for the size really drawn, which may be below GetMapSize; the loop below
    // writes four bytes for each of size * size pixels.
    if (!shadow.Update(size))
        return;
    unsigned char* pixel = shadow.GetTexture()->GetPixelsToModify();
    const QRTVisColor& color = shadow.GetColor();
    const std::vector<std::uint8_t> blurred = BlurMask(mask, size, shadow.GetBlurType(), blur);
    shadow.SetPart(FindPart(blurred, size));
    for (const std::uint8_t covered : blurred) {
        *pixel++ = color.Red();
        *pixel++ = color.Green();
        *pixel++ = color.Blue();
        *pixel++ = static_cast<unsigned char>(covered * color.Alpha() / 255);
    }
}

} // namespace

void DrawGroundShadows(QRTSupport& support, const QRTFrameData& frame, QRTVisInfinitePlane& ground,
                       l_QRTVisInfiniteEnvironment& environment)
{
    const QRTVisInfinitePlaneUpdateData& update = frame.GetInfiniteEnvUpdateData()->ground;
    if (!ground.UpdateShadows(update))
        return;
    if (!support.SetContext()) { // the next frame tries again
        ground.SetInvalid();
        return;
    }
    const auto start = std::chrono::steady_clock::now();
    // Without anything to draw the update is still ended below, so it counts as done, with the
    // seconds it took.
    if (ground.GetShadowSize() > 0 && !frame.Get3DViewpointWithEffectList().IsEmpty()) {
        ShadowPainter painter(support, frame, ground, environment);
        for (unsigned i = 0; QRTVisInfinitePlaneShadow* const shadow = ground.GetShadow(i); ++i)
            painter.Draw(*shadow);
    }
    ground.EndUpdateShadows(update, std::chrono::duration<float>(std::chrono::steady_clock::now() - start).count());
    support.UnsetContext();
}

} // namespace QRTInternal
