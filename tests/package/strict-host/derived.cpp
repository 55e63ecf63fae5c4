// A host may derive from any class: what its constructor and destructor need must be there.
#include "everything.h"

#include <new>
#include <type_traits>

namespace {

template <class Base>
struct Derived : Base
{
    using Base::Base;
};

template <class Base>
void MakeAndEnd(void* place)
{
    if constexpr (!std::is_final_v<Base> && std::is_destructible_v<Base>) {
        using Class = Derived<Base>;
        if constexpr (std::is_default_constructible_v<Class>)
            ::new (place) Class();
        static_cast<Class*>(place)->Class::~Class();
    }
}

} // namespace

/// Linked, never called.
void MakeAndEndEverything(void* place)
{
#define CLASS(Name) MakeAndEnd<Name>(place);
#include "classes.inc"
}
