/*
 * Searches a viewpoint for mirrors once, keeps them in a list, and then answers for whichever of
 * them is selected. Update fills the list and builds two bags of mirror surfaces from it, one
 * plain and one that can take the blurring material. SetCurrentID then picks a mirror by its place
 * in the list, and the viewpoint, clipping plane and inverse matrix are asked of that one. The
 * stencil mask has to be set before SetCurrentID, which works out the stencil number with it.
 */
#include "environments/l_QRT3DMirroring.h"

#include "environments/QRT3DMirroringRender.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

void l_QRT3DMirroring::End::operator()(QRTRep* rep) const
{
    // The bags are held by unique_ptr, so this deleter makes them end through Destroy instead of
    // delete.
    rep->Destroy();
}

l_QRT3DMirroring::l_QRT3DMirroring() = default;

l_QRT3DMirroring::~l_QRT3DMirroring() = default;

l_QRT3DMirroring* l_QRT3DMirroring::Create()
{
    return new l_QRT3DMirroring;
}

int l_QRT3DMirroring::IsInvalid() const
{
    return !_isUpdated || (_mirrorOfAmbiance && !_mirrorOfAmbiance->GiveRep());
}

QRT3DMirrorData* l_QRT3DMirroring::operator[](int i) const
{
    // GetCurrentMirror passes the ID minus 1, so ID 0 arrives as -1 and gives null like any other
    // index outside the list.
    return 0 <= i && i < static_cast<int>(_mirrors.size()) ? _mirrors[i].Get() : nullptr;
}

// --- Looking for mirrors -----------------------------------------------------------------------------------------------

int l_QRT3DMirroring::Update(QRT3DViewpoint* viewpoint, l_QRTVisInfiniteEnvironment* environment)
{
    // A call without a viewpoint marks nothing as done, so a later one can still search. Once the
    // search was made, further calls just answer the count.
    if (viewpoint && !_isUpdated) {
        _isUpdated = true;
        _hasBlurredMirror = false;
        _maxBlurringPass = 0;
        if (!_isFast)
            FindMirrors(*viewpoint);
        if (QRT3DMirrorData* const mirror = environment ? environment->GetMirrorData() : nullptr) {
            _mirrorOfAmbiance = QRTRef(mirror);
            // It goes in last and so has the highest ID.
            _mirrors.push_back(_mirrorOfAmbiance);
        }
        if (!_mirrors.empty()) {
            // Two bags with surfaces of their own, because SetAdvancedMaterial changes one of them
            // and the other has to stay plain.
            _surfaces = GatherSurfaces();
            _blurringSurfaces = GatherSurfaces();
        }
    }
    return static_cast<int>(_mirrors.size());
}

void l_QRT3DMirroring::FindMirrors(QRT3DViewpoint& viewpoint)
{
    // In fast mode this method isn't called and _lights stays null, which is then what
    // CreateMirroredViewpoint passes on.
    _lights.reset(new QRT3DBagRep);
    list<QRT3DMirrorData> found;
    list<QRTViewpoint> views;
    views.Append(&viewpoint);
    const QRTSupport support(1, 1, nullptr);
    QRT3DMirroringRender(support, &found, _lights.get()).Draw(views, 0, 0);
    for (QRT3DMirrorData* const mirror : found)
        _mirrors.push_back(QRTRef<QRT3DMirrorData>::Take(mirror));
}

l_QRT3DMirroring::Bag l_QRT3DMirroring::GatherSurfaces()
{
    constexpr int White = 255;
    Bag surfaces(new QRT3DBagRep);
    std::vector<QRTRep*> blurred;
    for (const QRTRef<QRT3DMirrorData>& mirror : _mirrors) {
        // A mirror without a path adds no surface but keeps its place in _mirrors, so the IDs of
        // the others don't shift.
        if (!mirror->GiveRepPath())
            continue;
        auto* const surface = new QRTVizBasePathElementRep(mirror->GiveRepPath(), 0);
        // The answer also serves as a number of passes. With mirrors of 2, 0 and 3 passes the
        // maximum becomes 3, and the bag holds the second, then the first and the third.
        if (const int passes = mirror->IsBlurred()) {
            _hasBlurredMirror = true;
            _maxBlurringPass = static_cast<std::uint8_t>(std::max<int>(_maxBlurringPass, passes));
            blurred.push_back(surface);
        } else {
            surfaces->AddChild(*surface);
        }
    }
    for (QRTRep* const surface : blurred)
        surfaces->AddChild(*surface);
    surfaces->SetColor(QRTGraphicAttributeSet::DirectColor);
    surfaces->SetColorRGBA(White, White, White, White);
    surfaces->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::Alpha);
    return surfaces;
}

// --- The current mirror ------------------------------------------------------------------------------------------------

/// The lowest bit goes to the lowest one of the mask, and so on; what finds no place is lost.
unsigned l_QRT3DMirroring::GetStencilID(unsigned id) const
{
    // With mask 10110 in binary and ID 5, which is 101, the bits go to 2 and 16 and the result is
    // 18. A mask of 0 gives 0. The loop ends because SetStencilBitsMask keeps the mask within
    // eight bits.
    unsigned spread = 0;
    for (unsigned bit = 1; bit <= _stencilBitsMask; bit <<= 1)
        if (_stencilBitsMask & bit) {
            if (id & 1)
                spread |= bit;
            id >>= 1;
        }
    return spread;
}

unsigned l_QRT3DMirroring::GetStencilID(const QRT3DMirrorGP& mirror) const
{
    for (unsigned i = 0; i < _mirrors.size(); ++i)
        if (_mirrors[i]->IsLinkToGP(&mirror))
            return GetStencilID(i + 1);
    return 0;
}

void l_QRT3DMirroring::SetCurrentID(unsigned id)
{
    _currentID = id & 0xFF;
    // Stored, not worked out on demand: after a change of the mask the old number stays until this
    // is called again.
    _currentStencilID = GetStencilID(_currentID);
}

QRT3DViewpoint* l_QRT3DMirroring::CreateMirroredViewpoint(const QRT3DViewpoint& viewpoint) const
{
    const QRT3DMirrorData* const mirror = GetCurrentMirror();
    return mirror ? mirror->CreateMirrorViewpoint(viewpoint, _lights.get()) : nullptr;
}

void l_QRT3DMirroring::GetCurrentClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const
{
    // Without a current mirror both arguments stay untouched, so the caller has to give them
    // values beforehand.
    if (const QRT3DMirrorData* const mirror = GetCurrentMirror())
        mirror->GetClippingPlane(point, normal);
}

const QRT4x4Matrix& l_QRT3DMirroring::GetInverseTransfoMatrix() const
{
    // Static, since a reference to it leaves the method.
    static const QRT4x4Matrix identity;
    const QRT3DMirrorData* const mirror = GetCurrentMirror();
    return mirror ? mirror->GetInverseTransfoMatrix() : identity;
}

// --- What they show ----------------------------------------------------------------------------------------------------

void l_QRT3DMirroring::SetVisuTexture(QRTVisuTexture* texture)
{
    _texture = QRTRef(texture);
}

QRT3DViewpoint* l_QRT3DMirroring::CreateMirrorViewpoint(const QRT3DViewpoint& viewpoint) const
{
    // There are no surfaces until Update has found at least one mirror.
    if (!_surfaces)
        return nullptr;
    auto* const mirrors = new QRT3DViewpoint(viewpoint);
    // The bag still belongs to this object and is shared by the viewpoints made here, so it must
    // not be destroyed with one of them.
    mirrors->AddRep((_effect ? _blurringSurfaces : _surfaces).get());
    return mirrors;
}

/// The surfaces that have it keep it for the next frame: grounds get their shadows anew when a material comes or goes.
void l_QRT3DMirroring::SetAdvancedMaterial(QRTGraphicMaterial* effect)
{
    _effect = QRTInternal::HeldMaterial(effect);
    // Null leaves the former material on the bag, but CreateMirrorViewpoint then takes the plain
    // one. Before Update there is no bag to receive the material, so call this afterwards.
    if (!effect || !_blurringSurfaces)
        return;
    _blurringSurfaces->SetGraphicMaterial(effect);
    _blurringSurfaces->SetMaterialInheritance(1);
    _blurringSurfaces->SetIsValidTC(1);
}

int l_QRT3DMirroring::UpdateAdvancedMaterial(const QRT3DMirrorGP& mirror)
{
    // Passes count from 0: a mirror with 3 of them answers 1 in passes 0, 1 and 2, and 0 from pass
    // 3 on.
    if (!_effect || mirror.GetBlurringLevel() == 0 || _currentBlurringPass >= mirror.GetBlurringNumPass())
        return 0;
    _effect->setParameterFloat(_effect->getParameter("effectSize"), mirror.GetBlurringLevel());
    return 1;
}

void l_QRT3DMirroring::UpdateAdvancedMaterialSizes(float width, float height, float c, float d)
{
    if (_effect)
        _effect->setParameterColor(_effect->getParameter("windowSize"), width, height, c, d);
}
