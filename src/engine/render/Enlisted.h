#pragma once
#include <cstddef>
#include <span>
#include <vector>

#include "engine/Object.h"

namespace Drovix::Engine {

/// Hides all objects of a scene from pictures and ears: they are never drawn, light nothing, and their cameras and
/// sounds do nothing. In a process that is client and server, this hides the objects of the server.
void HideScene(Scene& p_scene);
bool IsHidden(const Scene& p_scene);

/// A component that a picture needs to find: all enabled components of the type T stand in one list. A class that
/// overrides OnEnable or OnDisable must call these.
template <class T>
class Enlisted : public Component {
public:
    /// Calls p_visit for each component that is enabled and not hidden, in no order. p_visit must not enable or disable
    /// any.
    static void ForEachShown(auto&& p_visit) {
        const Scene* scene = nullptr;
        bool isHidden = false;
        for (Enlisted* one : List()) {
            if (&one->Owner().Scene() != scene) isHidden = IsHidden(*(scene = &one->Owner().Scene()));
            if (!isHidden && one->Anchor().IsAlive()) p_visit(static_cast<T&>(*one));
        }
    }

protected:
    void OnEnable() override {
        m_place = List().size();
        List().push_back(this);
    }
    void OnDisable() override {
        List().back()->m_place = m_place;
        List()[m_place] = List().back();
        List().pop_back();
    }

private:
    static std::vector<Enlisted*>& List() {
        static auto& list = *new std::vector<Enlisted*>;
        return list;
    }
    size_t m_place = 0;
};

}
