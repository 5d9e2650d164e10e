/*
 * Loads models on demand: Set takes a ready mesh or notes a key, and Poll starts the load and
 * checks it until it is done.
 */
#include "engine/render/Art.h"

#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {

ArtSource& ArtSource::Instance() {
    static ArtSource source;
    return source;
}

void LazyModel::Set(const ModelReference& p_model, std::shared_ptr<const RenderMesh> p_mesh) {
    Text key = p_mesh ? Text() : p_model.RuntimeKey();
    if (key && key == m_key) return;
    m_key = std::move(key);
    m_isAwaited = m_key.has_value();
    m_load.reset();
    m_mesh = std::move(p_mesh);
}

void LazyModel::Poll() {
    if (!m_load && ArtSource::Instance().Load) m_load = ArtSource::Instance().Load(*m_key);
    if (m_load && !m_load->IsDone()) return;
    m_isAwaited = false;
    if (m_load) m_mesh = m_load->Mesh();
    if (!m_mesh) m_mesh = StandInMesh();
}

}
