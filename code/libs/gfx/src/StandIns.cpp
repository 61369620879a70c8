// Bodies for what others call already, until they are here.
#include "gfx/GfxMesh.h"
#include "gfx/GfxMtl.h"
#include "gfx/GfxProxyAnim.h"
#include "gfx/GfxUtils.h"

// Gives bodies to methods of materials, meshes, mesh sets and debug drawing that draw nothing and
// leave their objects as they were. Arguments go unread and results are fixed: zero, a null
// pointer, or the caller's own pointer back. Init and Term do no work here, so these bodies set no
// order of calls. A few do touch members: IsSkinned reads the vertex declaration, the triple
// buffer's two getters hand out its first set, and GfxDebugDraw's constructor initialises its
// buffer member.
std::byte* GfxMtl::ResolveParams(std::byte* values, const NameTable&, MemHeapId)
{
    // The caller gets its own pointer back; nothing is taken from the heap, so there is no second
    // block to free.
    return values;
}
std::uint64_t GfxMtl::Apply(std::uint64_t) const
{
    return 0;
}

void GfxProxyAnim::Init(MemHeapId) {}
void GfxProxyAnim::Term() {}
void GfxProxyAnim::Advance(std::int64_t) {}

bool GfxMesh::IsSkinned() const
{
    // Depends on the declaration number alone, not on bones or weights. A new skinned declaration
    // has to be added to this list, or its meshes count as rigid.
    return m_vertexDecl == 1 || m_vertexDecl == 8 || m_vertexDecl == 13 || m_vertexDecl == 16;
}
void GfxMesh::Term() {}
void GfxMesh::Relocate(const DataMove&) {}
int GfxMesh::SelectLOD(float) const
{
    // Level 0 for whatever argument, so the choice does not change from frame to frame.
    return 0;
}
int GfxMesh::Draw(const Matrix44&, const Matrix44*, const Matrix44* const*, std::uint32_t, GfxMtl*)
{
    return 0;
}
int GfxMesh::DrawLOD(int, std::span<const GfxMeshInstance>, const GfxMeshDraw&)
{
    return 0;
}
void GfxMeshSet::Init(const NameTable&, MemHeapId) {}
void GfxMeshSet::Term() {}
void GfxMeshSet::Relocate(const DataMove&) {}
int GfxMeshSet::GetMeshCount() const
{
    // With a count of zero, a loop over the set's meshes runs no step.
    return 0;
}
void GfxMeshSet::Draw(const Matrix44&, const Matrix44*, const Matrix44* const*, std::uint32_t) {}
float DistanceToBox(const Box&, const Vec3&)
{
    return 0;
}
void Gfx::SetLODScale(float) {}

GfxUtilsTripleBuffer g_debugDraw;
GfxUtilsTripleBuffer g_cameraDebugDraw;

void GfxUtils::Init() {}
void GfxUtils::Term() {}
GfxPrimsVertex* GfxUtils::BeginPrims(GfxPrimsKind, std::uint32_t)
{
    // There is no memory to write vertices to, so a caller has to test the pointer before it fills
    // anything in.
    return nullptr;
}
void GfxUtils::EndPrims() {}
void GfxUtils::DrawLine(const Vec3&, const Vec3&, std::uint32_t, const Matrix44*) {}
void GfxUtils::DrawLine(const Vec3&, const Vec3&, std::uint32_t, std::uint32_t, const Matrix44*) {}
void GfxUtils::DrawTriangle(const Vec3&, const Vec3&, const Vec3&, std::uint32_t, bool) {}
void GfxUtils::DrawBox(const Vec3&, const Vec3&, std::uint32_t, bool, const Matrix44*) {}
void GfxUtils::DrawSphere(const Vec3&, float, std::uint32_t, bool, bool) {}
void GfxUtils::DrawAxes(float, const Matrix44*) {}
void GfxUtils::DrawDiscTris(const Vec3&, float, std::uint32_t, bool, const Matrix44*) {}
void GfxUtils::DrawCylinderWallTris(float, float, std::uint32_t, bool, const Matrix44*) {}
void GfxUtils::DrawCylinderTris(float, float, std::uint32_t, bool, const Matrix44*) {}
void GfxUtils::DrawLine2D(float, float, float, float, std::uint32_t) {}
void GfxUtils::DrawCircle2D(float, float, float, std::uint32_t) {}
void GfxUtils::DrawRect2D(float, float, float, float, std::uint32_t) {}
void GfxUtils::DrawDisc2D(float, float, float, std::uint32_t) {}
void GfxUtils::AddShape(const GfxShapeRequest&) {}
void GfxUtils::Render() {}
void GfxUtils::DrawBoxLocked(const Vec3&, const Vec3&, std::uint32_t, const Matrix44*) {}
void GfxUtils::DrawAxesLocked(float, const Matrix44*) {}
void GfxUtils::DrawScreenQuad(GfxDB&, float, float, float, float, float, std::uint32_t, bool) {}
void GfxUtils::DrawWorldQuad(GfxDB&, const Vec3[4], std::uint32_t, const Matrix44&, const Matrix44&) {}
GfxVB* GfxUtils::GetShape(GfxShape)
{
    // The null buffer goes with the count of zero from GetShapeVertexCount; change the two
    // together.
    return nullptr;
}
std::uint32_t GfxUtils::GetShapeVertexCount(GfxShape)
{
    return 0;
}
void GfxUtils::TermShapes() {}
void GfxUtils::DrawShape(const GfxShapeCamera&, GfxShape, const Matrix44&, std::uint32_t, bool) {}
void GfxUtils::DrawShapeScaled(const GfxShapeCamera&, const Matrix44&, float, std::uint32_t) {}
void GfxUtils::DrawDisc(const GfxShapeCamera&, const Matrix44&, const Vec3&, float, std::uint32_t) {}
void GfxUtils::DrawCylinderWall(const GfxShapeCamera&, const Matrix44&, const Vec3&, float, float,
                                std::uint32_t, bool)
{
}
void GfxUtils::DrawCylinder(const GfxShapeCamera&, const Matrix44&, const Vec3&, float, float, std::uint32_t,
                            bool)
{
}
void GfxUtils::DrawCapsule(const GfxShapeCamera&, const Matrix44&, std::uint32_t, bool) {}
void GfxUtils::SetWorld(const Matrix44&, const Matrix44&) {}
void GfxUtils::SetColour(std::uint32_t) {}

void GfxUtilsTripleBuffer::Init() {}
void GfxUtilsTripleBuffer::Term() {}
GfxUtils& GfxUtilsTripleBuffer::GetWriteSet()
{
    // Same set as GetDrawSet returns: writer and reader share one object, and no call here
    // switches between sets.
    return m_sets[0];
}
GfxUtils& GfxUtilsTripleBuffer::GetDrawSet()
{
    return m_sets[0];
}
void GfxUtilsTripleBuffer::SetViewMatrix(const Matrix44&) {}
void GfxUtilsTripleBuffer::SetProjectionMatrix(const Matrix44&) {}

GfxDebugDraw::GfxDebugDraw(GfxUtilsTripleBuffer& buffer) : m_buffer(buffer) {}
GfxDebugDraw::~GfxDebugDraw() {}
