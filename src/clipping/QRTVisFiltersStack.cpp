/*
 * Holds what the filters have put in force at the present point of a walk: letters with their
 * states in two lists of equal length, and tables of layers in a stack of their own. Pushes and
 * pops must pair up in reverse order, since a pop takes whatever is on top. A state can be found
 * by its letter until that letter is popped.
 */
#include "clipping/QRTVisFiltersStack.h"

#include "clipping/l_QRTVisFilter.h"

#include <algorithm>

QRTVisFiltersStack::~QRTVisFiltersStack()
{
    while (!_letters.IsEmpty())
        PopLetter();
}

unsigned QRTVisFiltersStack::Release()
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

void QRTVisFiltersStack::PushLetter(l_QRTVisFilter* letter, std::unique_ptr<WalkState> state)
{
    if (!letter)
        return;
    // This reference keeps the letter alive until its pop, even if its filter takes another letter
    // meanwhile.
    letter->AddRef();
    _letters.Append(letter);
    _states.push_back(std::move(state));
}

void QRTVisFiltersStack::PopLetter()
{
    if (_letters.IsEmpty())
        return;
    const int top = _letters.Size() - 1;
    l_QRTVisFilter* const letter = _letters[top];
    _letters.RemovePosition(top);
    // The state goes before the reference, as the release may delete the letter.
    _states.pop_back();
    letter->Release();
}

QRTVisFiltersStack::WalkState* QRTVisFiltersStack::GetState(const l_QRTVisFilter& letter) const
{
    for (int i = _letters.Size() - 1; i >= 0; --i)
        if (_letters[i] == &letter)
            return _states[i].get();
    return nullptr;
}

int QRTVisFiltersStack::IsFiltered(QRTRep& rep, QRTRepRender& render)
{
    for (int i = _letters.Size() - 1; i >= 0; --i)
        if (_letters[i]->IsFiltered(rep, render))
            return 1;
    return 0;
}

void QRTVisFiltersStack::FilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    for (int i = _letters.Size() - 1; i >= 0; --i)
        _letters[i]->FilterRepresentation(rep, render);
}

void QRTVisFiltersStack::EndFilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    for (int i = 0; i < _letters.Size(); ++i)
        _letters[i]->EndFilterRepresentation(rep, render);
}

void QRTVisFiltersStack::PushLayerFilter(const unsigned char table[1024], int mode)
{
    if (mode != ReplaceLayers && mode != MergeLayers && !_layers.empty())
        return;
    QRTLayerTable layers;
    std::copy_n(table, layers.size(), layers.begin());
    // Nonzero means hidden, so a layer hidden by either table stays hidden: own 0 and enclosing 1
    // give 1. The result is stored whole, so one pop brings the enclosing table back unchanged.
    if (mode == MergeLayers && !_layers.empty())
        std::transform(layers.begin(), layers.end(), _layers.back().begin(), layers.begin(),
                       [](unsigned char own, unsigned char enclosing) { return own || enclosing; });
    _layers.push_back(layers);
}

void QRTVisFiltersStack::PopLayerFilter()
{
    if (!_layers.empty())
        _layers.pop_back();
}

void QRTVisFiltersStack::GetLayerFilter(unsigned char table[1024]) const
{
    const QRTLayerTable layers = _layers.empty() ? QRTLayerTable{} : _layers.back();
    std::copy(layers.begin(), layers.end(), table);
}
