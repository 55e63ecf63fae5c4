/*
 * Keeps the ambiances of one support, decides which is shown and gives each frame what is drawn of
 * it. Setters and pushes store references, ChooseActive picks the active ambiance, and Invalidate
 * marks the result as old and asks for a draw. ComputeEffectiveEnvironment does the work later: it
 * makes the effective ambiance from the active one and the overloads, then, if asked, lets
 * GenerateLetter replace the letter that InitAlgoData hands to the frame. _active is a bare
 * pointer, so _set, _pushed or _grid must hold its ambiance while it is active.
 */
#include "environments/QRTVisInfiniteEnvironmentStack.h"

#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/ViewModes.h"
#include "support/QRTGraphicWindow.h"
#include "support/l_QRTSupport.h"

#include <algorithm>

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVisInfiniteEnvironmentStack::QRTVisInfiniteEnvironmentStack(QRTSupport& support) : _support(support) {}

QRTVisInfiniteEnvironmentStack* QRTVisInfiniteEnvironmentStack::Create(QRTSupport* support)
{
    return support ? new QRTVisInfiniteEnvironmentStack(*support) : nullptr;
}

QRTVisInfiniteEnvironmentStack* QRTVisInfiniteEnvironmentStack::CreateCopy(QRTSupport* support,
                                                                           const QRTVisInfiniteEnvironmentStack* other,
                                                                           int withOverloads)
{
    // _effective is null as long as the other stack has worked out nothing to show; then there is
    // no copy either.
    if (!support || !other || !other->_effective)
        return nullptr;
    auto* const copy = new QRTVisInfiniteEnvironmentStack(*support);
    // GenerateLetter reads this flag, so it is set before a letter is made.
    copy->_isCopy = true;
    // The grid's state comes before SetInfiniteEnvironment, because ChooseActive falls back on it
    // when nothing is set or pushed.
    copy->_showsGrid = other->_showsGrid;
    copy->_gridLocks = other->_gridLocks;
    // The grid is cloned, since ActivateGridPlane and ModifyGridPlane change it in place. The set
    // and pushed ambiances are shared by both stacks.
    if (other->_grid)
        copy->_grid = Ambiance::Take(other->_grid->Clone());
    copy->SetInfiniteEnvironment(other->_set.Get());
    for (const Ambiance& ambiance : other->_pushed)
        copy->PushInfiniteEnvironment(ambiance.Get());
    if (withOverloads)
        for (const auto& overload : other->_overloads)
            copy->PushOverloadInfiniteEnvironment(overload.Get());
    // With 1 the letter would be made here without a model, and the next line would find nothing
    // left to do.
    copy->ComputeEffectiveEnvironment(0);
    copy->GenerateLetter(other->_letter.Get());
    return copy;
}

void QRTVisInfiniteEnvironmentStack::Destroy(QRTVisInfiniteEnvironmentStack* stack)
{
    delete stack;
}

QRTVisInfiniteEnvironmentStack::~QRTVisInfiniteEnvironmentStack()
{
    // The active ambiance and the overloads may outlive the stack. An overload would keep a
    // pointer to it in its list.
    if (_active)
        _active->Detach(this);
    for (const auto& overload : _overloads)
        overload->Detach(this);
}

// --- Ambiances -------------------------------------------------------------------------------------------------------

void QRTVisInfiniteEnvironmentStack::SetActive(QRTVisInfiniteEnvironment* ambiance)
{
    // The former ambiance must still be alive here, so a caller that drops one holds a reference
    // until this has run.
    if (_active)
        _active->Detach(this);
    // Stays true until GenerateLetter reads it: choosing B and then A again still counts as a new
    // choice.
    _isChosenAnew |= _active != ambiance;
    _active = ambiance;
    if (_active)
        _active->Attach(this);
    Invalidate();
}

void QRTVisInfiniteEnvironmentStack::ChooseActive()
{
    // The set ambiance stays in _set while others are pushed, so that pops bring it back.
    SetActive(!_pushed.empty() ? _pushed.back().Get() : _set ? _set.Get() : _showsGrid ? _grid.Get() : nullptr);
}

void QRTVisInfiniteEnvironmentStack::SetInfiniteEnvironment(const QRTString& name)
{
    SetInfiniteEnvironment(Ambiance::Take(QRTVisInfiniteEnvironment::Create(name)).Get());
}

void QRTVisInfiniteEnvironmentStack::SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance)
{
    // Without this reference the assignment could destroy the old ambiance, and SetActive would
    // detach a dangling pointer.
    const Ambiance former = std::exchange(_set, Ambiance(ambiance)); // it may be the active one
    ChooseActive();
}

void QRTVisInfiniteEnvironmentStack::PushInfiniteEnvironment(const QRTString& name)
{
    PushInfiniteEnvironment(Ambiance::Take(QRTVisInfiniteEnvironment::Create(name)).Get());
}

void QRTVisInfiniteEnvironmentStack::PushInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance)
{
    // A repeated push doesn't even change the order: after A, B, A the active one is B, and two
    // pops empty the list.
    if (ambiance && std::ranges::find(_pushed, ambiance, &Ambiance::Get) != _pushed.end())
        return;
    // Each null gets an empty ambiance of its own, which hides those below it and takes one pop
    // like any other.
    _pushed.push_back(ambiance ? Ambiance(ambiance) : MakeEmpty());
    ChooseActive();
}

void QRTVisInfiniteEnvironmentStack::PopInfiniteEnvironment()
{
    if (_pushed.empty())
        return;
    const Ambiance former = _pushed.back();
    _pushed.pop_back();
    ChooseActive();
}

QRTVisInfiniteEnvironmentStack::Ambiance QRTVisInfiniteEnvironmentStack::MakeEmpty()
{
    const Ambiance empty = Ambiance::Take(QRTVisInfiniteEnvironment::Create());
    QRTVisPlaneEnvData ground;
    ground._colorMode = QRTVisPlaneEnvData::QRTVisColorAutomatic;
    empty->SetPlane(ground);
    empty->RemovePlane();
    LeaveToSupport(*empty);
    return empty;
}

/// Background and lights stay the support's.
void QRTVisInfiniteEnvironmentStack::LeaveToSupport(QRTVisInfiniteEnvironment& ambiance)
{
    ambiance.ActivateGlobalIllumination(0);
    ambiance.SetOverloadBg(0);
    ambiance.SetOverloadLights(0);
}

// --- Overloads -------------------------------------------------------------------------------------------------------

void QRTVisInfiniteEnvironmentStack::PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    using Overload = QRTRef<QRTVisInfiniteEnvironmentOverload>;
    if (!overload || std::ranges::find(_overloads, overload, &Overload::Get) != _overloads.end())
        return;
    // The order of the pushes is the order in which they are applied, so a later overload works on
    // what the earlier ones left.
    _overloads.emplace_back(overload);
    overload->Attach(this);
    Invalidate();
}

void QRTVisInfiniteEnvironmentStack::PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    using Overload = QRTRef<QRTVisInfiniteEnvironmentOverload>;
    if (_overloads.empty())
        return;
    // The list isn't empty here, so std::prev has an element to point at.
    const auto found = overload ? std::ranges::find(_overloads, overload, &Overload::Get) : std::prev(_overloads.end());
    if (found == _overloads.end())
        return;
    (*found)->Detach(this);
    // This drops the stack's reference and may end the overload's life, so Detach has to come
    // before it.
    _overloads.erase(found);
    Invalidate();
}

// --- The ground with a grid ------------------------------------------------------------------------------------------

QRTVisInfiniteEnvironment& QRTVisInfiniteEnvironmentStack::GetGrid()
{
    if (!_grid) {
        _grid = Ambiance::Take(QRTVisInfiniteEnvironment::Create());
        QRTVisPlaneEnvData ground;
        ground._fadingStrength = 1;
        ground._backgroundGeneration = 0;
        // 30 main lines with 3 finer ones in each gap make 30 + 29 * 3 = 117 places each way in
        // QRTVisInfinitePlane::MakeGrids.
        ground._gridNum = 30;
        ground._subGridNum = 3;
        ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionAutomatic;
        ground._colorMode = QRTVisPlaneEnvData::QRTVisColorAutomatic;
        _grid->SetPlane(ground);
        QRTVisLightEnvData light; // throws shadows on it
        // With 0 QRTVisInfiniteLight builds no light source, so this light leaves the scene as it
        // is.
        light._geometryActivation = 0;
        _grid->AddLight(light);
        LeaveToSupport(*_grid);
    }
    return *_grid;
}

void QRTVisInfiniteEnvironmentStack::ActivateGridPlane(int on, const QRTMathDirectionf& normal,
                                                       const QRTMathDirectionf& mainDirection)
{
    _showsGrid = on != 0;
    QRTVisPlaneEnvData ground;
    // The data is read first, so that what GetGrid and ModifyGridPlane put there survives.
    GetGrid().GetPlaneData(ground);
    ground._activation = _showsGrid;
    ground._normal = normal;
    ground._direction = mainDirection;
    GetGrid().SetPlane(ground);
    ChooseActive();
}

void QRTVisInfiniteEnvironmentStack::ModifyGridPlane(int isAutomatic, QRTMathPointf origin, float radius)
{
    QRTVisPlaneEnvData ground;
    GetGrid().GetPlaneData(ground);
    // Origin and radius are stored in both modes, but the ground uses them only when it is manual.
    // With radius 0 it then keeps its place and takes its size from the scene.
    ground._positionMode =
        isAutomatic ? QRTVisPlaneEnvData::QRTVisPositionAutomatic : QRTVisPlaneEnvData::QRTVisPositionManual;
    ground._origin = origin;
    ground._baseRadius = radius;
    GetGrid().SetPlane(ground);
}

void QRTVisInfiniteEnvironmentStack::LockGridPlaneAutoPosition(int on)
{
    // A count lets callers nest: two locks and one unlock leave 1, still locked. A surplus unlock
    // stays at 0 and so doesn't cancel the next lock.
    _gridLocks = on ? _gridLocks + 1 : std::max(_gridLocks - 1, 0);
    if (_letter)
        _letter->LockAutoGroundUpdate(_gridLocks);
    // Changes that came during the lock were put off, and a frame has to pick them up.
    if (_gridLocks == 0)
        RequestDraw();
}

// --- Questions -------------------------------------------------------------------------------------------------------

int QRTVisInfiniteEnvironmentStack::IsEnvironmentActivated(unsigned question)
{
    // Changes only mark the ambiance as old, so it is brought up to date before it answers. The
    // letter can wait for the frame.
    ComputeEffectiveEnvironment(0);
    const QRTVisInfiniteEnvironment* const shown = _effective.Get();
    switch (question) {
    case AnyAmbiance:
        return _active || !_overloads.empty();
    case PushedAmbiances:
        return static_cast<int>(_pushed.size());
    case DefaultBackground:
        return !shown || !shown->_data.replacesBackground;
    case DefaultLights:
        return !shown || !shown->_data.replacesLights;
    case DefaultProjection:
        return !shown || shown->_data.imposesProjection;
    case DefaultGravity:
        return !shown || shown->_data.imposesGravity;
    case Mirroring:
        return shown && shown->IsMirroringActivated();
    case Glowing:
        return shown && shown->IsGlowingActivated();
    case Occlusion:
        return shown && shown->_data.illumination.HasOcclusion();
    case Effects:
        // Mirroring and occlusion without glowing give 1 | 2 | 8 = 11.
        return !IsEnvironmentActivated(AnyAmbiance)
                   ? 0
                   : 1 | IsEnvironmentActivated(Mirroring) << 1 | IsEnvironmentActivated(Glowing) << 2 |
                         IsEnvironmentActivated(Occlusion) << 3;
    default:
        return 0;
    }
}

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironmentStack::GetCloneOfInfiniteEnvironment()
{
    ComputeEffectiveEnvironment(0);
    return _effective ? _effective->Clone() : nullptr;
}

const QRTString& QRTVisInfiniteEnvironmentStack::GetInfiniteEnvironmentRootName() const
{
    // Static, because the returned reference has to outlast the call.
    static const QRTString none;
    return _set ? _set->GetID() : none;
}

int QRTVisInfiniteEnvironmentStack::IsPlaneUpdated() const
{
    // Without a letter no ground waits for its place, which counts as up to date.
    return !_letter || _letter->IsPlaneUpdated();
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void QRTVisInfiniteEnvironmentStack::Invalidate()
{
    _isEffectiveOld = true;
    _support.SetUpdatePassAlgoFlag(1); // it may have other effects now
    RequestDraw();
}

/// Images and tiles are drawn by their owners.
void QRTVisInfiniteEnvironmentStack::RequestDraw()
{
    if (_support.IsAKindOf(QRTGraphicWindow::MetaObject()))
        QRTVisualizationScheduler::GetInstance()->DrawRequest(static_cast<QRTGraphicWindow*>(&_support));
}

void QRTVisInfiniteEnvironmentStack::ComputeEffectiveEnvironment(int withLetter)
{
    if (_isEffectiveOld) {
        if (_overloads.empty()) {
            // Here the effective ambiance is the active one itself, not a copy, so nothing may
            // write to it.
            _effective = Ambiance(_active);
        } else {
            // Overloads write into what they are given. The clone is made anew from the active
            // ambiance each time, so a popped overload leaves no trace.
            _effective = _active ? Ambiance::Take(_active->Clone()) : MakeEmpty();
            for (const auto& overload : _overloads)
                _effective->ApplicateOverload(*overload);
        }
        _isEffectiveOld = false;
        _isLetterOld = true;
    }
    // Asked even if the ambiance is current, as SetGlobalAmbientLight and SetAmbientActivation
    // mark the letter alone as old.
    if (withLetter)
        GenerateLetter(nullptr);
}

/// While one letter follows the other the support has what belongs to it.
void QRTVisInfiniteEnvironmentStack::GenerateLetter(const l_QRTVisInfiniteEnvironment* like)
{
    using Letter = QRTRef<l_QRTVisInfiniteEnvironment>;
    if (!_isLetterOld)
        return;
    _isLetterOld = false;
    // _letter stays null until the new one is attached. The setters below return 0 meanwhile, so
    // no letter catches values that are meant for the support.
    const Letter former = std::exchange(_letter, nullptr);
    const bool isSameAmbiance = !std::exchange(_isChosenAnew, false);
    std::vector<l_QRTVisInfiniteEnvironment::View> views;
    if (former) {
        views = former->GetViews(_support);
        former->Detach(_support);
    }
    const Letter letter = Letter::Take(_effective ? _effective->Generate(_support, former.Get()) : nullptr);
    const auto getMirror = [](const Letter& of) { return of ? of->GetMirrorData() : nullptr; };
    // It adds up, since several letters may follow each other before InitAlgoData reads it.
    // Addresses can be compared because the former letter is still held.
    _hasMirrorChanged |= getMirror(letter) != getMirror(former);
    if (letter) {
        if (_isCopy)
            letter->LeaveViews();
        letter->Attach(_support, like);
        // Views pass on when the same ambiance got a new letter, for instance after an overload
        // was pushed, but not when another was chosen.
        if (former && isSameAmbiance)
            letter->KeepViews(_support, *former, views);
        // The lock belongs to the stack, so each new letter has to be told of it.
        letter->LockAutoGroundUpdate(_gridLocks);
    }
    _letter = letter;
}

void QRTVisInfiniteEnvironmentStack::InitAlgoData(QRTFrameData* frame, unsigned* hasMirrorChanged)
{
    ComputeEffectiveEnvironment(1);
    *hasMirrorChanged = std::exchange(_hasMirrorChanged, false);
    // The change of mirror is reported before this, as it also matters when the last letter has
    // just gone.
    if (!_letter)
        return;
    frame->SetInfiniteEnvironment(_letter.Get());
    if (_support.ViewMode(QRTViewMode::WithoutHidden)) // no pass would place the ground, or cast shadows: both wait
        return;
    QRTVisInfiniteEnvUpdateData& update = *frame->GetInfiniteEnvUpdateData();
    _letter->InitFrameData(*frame, update);
    update.occlusion.isSmooth = _support.GetAntiAliasingMode();
    update.occlusion.isJittered = _support.GetNbJitteringSamples() > 1;
    // The ground has put something off, and without another frame it would stay old once the host
    // stops drawing.
    if (update.ground.mustDrawAgain)
        _support.GetLetter()->DrawAgainSoon();
}

void QRTVisInfiniteEnvironmentStack::InvalidPosition()
{
    if (_letter)
        _letter->InvalidPosition();
}

void QRTVisInfiniteEnvironmentStack::InvalidShadows()
{
    if (_letter)
        _letter->InvalidShadows();
}

void QRTVisInfiniteEnvironmentStack::CheckClippingPlanes(QRTSupport* support, int count, const float* points,
                                                         const float* normals)
{
    if (!_letter || !_letter->HasShadows())
        return;
    float *formerPoints, *formerNormals;
    int mode;
    // The count comes first, so that std::equal doesn't read beyond the former planes: 2 planes
    // have 6 floats of points and 6 of normals. Null points or normals pass as unchanged.
    const bool isSame = support->IsClipped(&formerPoints, &formerNormals, &mode) == count &&
                        (count == 0 || !points || std::equal(points, points + 3 * count, formerPoints)) &&
                        (count == 0 || !normals || std::equal(normals, normals + 3 * count, formerNormals));
    if (!isSame)
        _letter->InvalidShadows();
}

// --- What the support has of its own ---------------------------------------------------------------------------------

int QRTVisInfiniteEnvironmentStack::SetBackgroundColor(float red, float green, float blue)
{
    return _letter && _letter->SetBackgroundColor(red, green, blue);
}

int QRTVisInfiniteEnvironmentStack::SetGlobalAmbientLight(float red, float green, float blue)
{
    if (!_letter)
        return 0;
    if (_letter->SetGlobalAmbientLight(red, green, blue))
        return 1;
    float formerRed, formerGreen, formerBlue;
    _support.GetGlobalAmbientLight(&formerRed, &formerGreen, &formerBlue);
    // The next frame then makes a new letter; an equal value costs nothing.
    _isLetterOld |= formerRed != red || formerGreen != green || formerBlue != blue; // it falls on the ground too
    return 0;
}

int QRTVisInfiniteEnvironmentStack::SetAmbientActivation(unsigned on)
{
    if (!_letter)
        return 0;
    if (_letter->SetAmbientActivation(on))
        return 1;
    _isLetterOld |= _support.IsAmbientActivated() != static_cast<int>(on);
    return 0;
}

int QRTVisInfiniteEnvironmentStack::SetSupportMaterial(QRTGraphicMaterial* material)
{
    return _letter && _letter->SetSupportMaterial(material);
}
