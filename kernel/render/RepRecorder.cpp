#include "kernel/render/RepRecorder.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <typeinfo>
#include <utility>

using namespace zel;

using Opcode = DisplayListOpcode;

std::size_t RepRecords::GetSizeInBytes() const
{
    return sizeof *this + reps.capacity() * sizeof(Rep) + elements.capacity() * sizeof(Element) +
           extras.capacity() * sizeof(Extra) + places.capacity() * sizeof(int) +
           matrices.capacity() * sizeof(Zel4x4Matrix) + (storages ? reps.size() * sizeof(unsigned int) : 0);
}

bool RepRecords::IsSame(const Rep& rep, const RepRecords& others, const Rep& other) const
{
    if (rep.count != other.count || rep.steady != other.steady || rep.core != other.core ||
        !std::equal(rep.centre, rep.centre + 3, other.centre))
        return false;
    for (uint32_t i = 0; i < rep.count; ++i) {
        const Element &a = elements[rep.first + i], &b = others.elements[other.first + i];
        if (a.element != b.element || a.opcode != b.opcode || a.attributes != b.attributes ||
            GetExtra(rep.first + i) != others.GetExtra(other.first + i))
            return false;
        int placeA = a.place, placeB = b.place;
        while (placeA >= 0 && placeB >= 0) {
            const float *const inA = matrices[size_t(placeA)].Data(), *const inB =
                                                                          others.matrices[size_t(placeB)].Data();
            if (!std::equal(inA, inA + 16, inB)) return false;
            placeA = places[size_t(placeA)], placeB = others.places[size_t(placeB)];
        }
        if (placeA != placeB) return false;
    }
    return true;
}

RepRecorder::RepRecorder(const ZelRepRender& walk, int count)
    : ZelRepRender(walk), m_records(std::make_shared<RepRecords>()), m_materialDepth(GetMaterialDepth())
{
    m_multiThreadMode = 0; // this thread takes all of it
    // Most parts are one face in one place.
    m_records->reps.reserve(size_t(count));
    m_records->elements.reserve(size_t(count));
    m_records->places.reserve(size_t(count));
    m_records->matrices.reserve(size_t(count));
    m_records->storages = std::make_unique<RepRecords::Storages>();
    m_records->storages->whole = std::make_unique<std::atomic<unsigned int>[]>(size_t(count));
}

void RepRecorder::Take(ZelRep& rep)
{
    m_rep = {};
    m_rep.first = uint32_t(m_records->elements.size());
    const size_t places = m_records->places.size();
    m_place = -1;
    m_hasCore = m_hasAttributes = false;
    m_steady = true;

    rep.Draw(*this, 0);

    if (!m_steady) {
        m_records->elements.resize(m_rep.first);
        m_records->extras.resize(std::min(m_records->extras.size(), m_records->elements.size()));
        while (m_records->places.size() > places) m_records->places.pop_back(), m_records->matrices.pop_back();
    }
    m_rep.count = uint32_t(m_records->elements.size() - m_rep.first) & 0x1FFFFFFF;
    m_rep.steady = m_steady;
    m_rep.taken = 1;
    if (!m_hasCore) m_rep.core = FLT_MAX; // not visited: it records nothing, wherever it is
    m_records->reps.push_back(m_rep);
}

void RepRecorder::Copy(const RepRecords& from, int number)
{
    RepRecords::Rep rep = from.reps[size_t(number)];
    const auto first = from.elements.begin() + rep.first, end = first + rep.count;
    rep.first = uint32_t(m_records->elements.size());
    int firstPlace = INT_MAX, lastPlace = -1;
    for (auto element = first; element != end; ++element)
        for (int place = element->place; place >= 0; place = from.places[size_t(place)]) {
            firstPlace = std::min(firstPlace, place);
            lastPlace = std::max(lastPlace, place);
        }
    const int shift = int(m_records->places.size()) - firstPlace; // of no use without places
    const auto move = [shift](int place) { return place < 0 ? -1 : place + shift; };
    for (int place = firstPlace; place <= lastPlace; ++place) {
        m_records->places.push_back(move(from.places[size_t(place)]));
        m_records->matrices.push_back(from.matrices[size_t(place)]);
    }
    for (auto element = first; element != end; ++element) {
        m_records->elements.push_back(*element);
        m_records->elements.back().place = move(element->place);
        if (rep.hasExtras)
            AddExtra(m_records->elements.size() - 1) = from.GetExtra(size_t(element - from.elements.begin()));
    }
    if (from.storages) {
        RepRecords::Storages& storages = *m_records->storages;
        storages.whole[m_records->reps.size()].store(from.storages->whole[size_t(number)], std::memory_order_relaxed);
        storages.countedFrame.store(from.storages->countedFrame, std::memory_order_relaxed);
    }
    m_records->reps.push_back(rep);
}

void RepRecorder::LeaveOut(bool isKnown)
{
    m_records->reps.emplace_back();
    m_records->reps.back().taken = isKnown;
}

std::shared_ptr<const RepRecords> RepRecorder::Finish()
{
    const auto isStored = [](const RepRecords::Element& element) {
        return element.opcode == Opcode::Draw3DBufferedFace || element.opcode == Opcode::Draw3DBufferedIndexedLine;
    };
    if (std::none_of(m_records->elements.begin(), m_records->elements.end(), isStored)) m_records->storages = nullptr;
    m_records->reps.shrink_to_fit();
    m_records->elements.shrink_to_fit();
    m_records->extras.shrink_to_fit();
    m_records->places.shrink_to_fit();
    m_records->matrices.shrink_to_fit();
    return std::move(m_records);
}

// --- Reps and matrices ---

// Reps of other classes may draw anything.
int RepRecorder::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    const bool isKnown = typeid(rep) == typeid(ZelSurfacicRep) || typeid(rep) == typeid(Zel3DBagRep) ||
                         typeid(rep) == typeid(Zel3DCuboidRep);
    const ZelGraphicMaterial* const material = rep.GetGraphicMaterial();
    if (isKnown && !(material && material->FindMapping()) && rep.ViewMode(~0, nullptr) == 0)
        return ZelRepRender::DrawRepresentation(rep, inside, cookie);
    Refuse();
    cookie = nullptr;
    return 0;
}

ZelRender* RepRecorder::PushMatrix(Zel4x4Matrix& matrix)
{
    m_records->places.push_back(m_place);
    m_records->matrices.push_back(matrix);
    m_place = int(m_records->places.size()) - 1;
    return this;
}

ZelRender* RepRecorder::PushMatrix(Zel3x3Matrix&)
{
    Refuse();
    return nullptr;
}

void RepRecorder::PopMatrix(ZelRender*) { m_place = m_records->places[size_t(m_place)]; }

// --- Questions ---

void RepRecorder::NoteSphere(const float* centre, float radius)
{
    ZelMathPointf moved(centre[0], centre[1], centre[2]);
    for (int i = m_place; i >= 0; i = m_records->places[size_t(i)]) {
        const Zel4x4Matrix& matrix = m_records->matrices[size_t(i)];
        moved = matrix * moved;
        radius *= matrix.scaling;
    }
    if (!std::exchange(m_hasCore, true)) { // the outermost sphere gives the middle
        std::copy_n(moved.Data(), 3, m_rep.centre);
        m_rep.core = radius;
    }
    const float distance = (moved - ZelMathPointf(m_rep.centre[0], m_rep.centre[1], m_rep.centre[2])).Norm();
    constexpr float rounding = 1e-5f;
    m_rep.core = std::min(m_rep.core, radius - distance - rounding * (radius + distance));
}

bool RepRecorder::NoteSphere(const Zel3DBoundingSphere& sphere)
{
    if (sphere.GetState() != ZelBoundingElement::Finite || sphere.pixelSize != 0) {
        Refuse();
        return false;
    }
    NoteSphere(sphere.center.Data(), sphere.radius);
    return true;
}

int RepRecorder::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep&,
                            ZelGraphicMaterial*)
{
    if (!NoteSphere(sphere)) return 0;
    SetCurrentAttribute(set);
    return 1;
}

int RepRecorder::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int)
{
    NoteSphere(center, radius);
    SetCurrentAttribute(set);
    return 1;
}

int RepRecorder::IsSeen(const float* point, const float* normal)
{
    if (!normal || m_currentAttribute.GetGeometryKind() != ZelKindVolume) return 1;
    float constant = -(normal[0] * point[0] + normal[1] * point[1] + normal[2] * point[2]);
    ZelMathVectorf across(normal[0], normal[1], normal[2]);
    for (int i = m_place; i >= 0; i = m_records->places[size_t(i)]) {
        Zel4x4Matrix back;
        m_records->matrices[size_t(i)].GetInvertedMatrix(back);
        ZelMathVectorf x, y, z;
        ZelMathPointf origin;
        back.GetComponents(x, y, z, origin);
        constant += across * ZelMathVectorf(origin);
        across = {across * x, across * y, across * z};
    }
    float* const plane = AddExtra(m_records->elements.size()).plane;
    std::copy_n(across.Data(), 3, plane);
    plane[3] = constant;
    return 1;
}

// --- Elements ---

RepRecords::Extra& RepRecorder::AddExtra(size_t element)
{
    std::vector<RepRecords::Extra>& extras = m_records->extras;
    if (extras.size() <= element) extras.resize(element + 1);
    m_rep.hasExtras = 1;
    return extras[element];
}

void RepRecorder::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    m_currentAttribute = set;
    m_hasAttributes = true;
}

void RepRecorder::Take(const void* element, Opcode opcode)
{
    if (!m_hasAttributes) return Refuse(); // it takes those of whatever was drawn before
    ZelGraphicMaterial* const material = GetMaterialDepth() > m_materialDepth ? m_currentMaterial : nullptr;
    if (material) AddExtra(m_records->elements.size()).material = material;
    m_records->elements.push_back({const_cast<void*>(element), m_currentAttribute, opcode, m_place});
}

ZelVizVertexBuffer* RepRecorder::SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer)
{
    Refuse();
    return ZelRepRender::SetCurrentVertexBuffer(buffer);
}

// Whether its storage is whole is asked anew by each walk.
void RepRecorder::Draw3DBufferedFace(Zel3DFaceGP& face, int)
{
    Take(ZelDisplayList::FromElement<Zel3DFaceGP&>(face), Opcode::Draw3DBufferedFace);
}

#define ELEMENT(operation, argument, ...)                                                                              \
    void RepRecorder::operation(argument element)                                                                      \
    {                                                                                                                  \
        Take(ZelDisplayList::FromElement<argument>(element), Opcode::operation);                                       \
    }
#define FACE ELEMENT
#define VIEWED(operation, argument, ...)                                                                               \
    void RepRecorder::operation(argument) { Refuse(); }
#define VIEWED_IN_3D VIEWED
#include "kernel/render/ZelElementTable.inl"
