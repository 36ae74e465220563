/*
 * Hides, dims or changes the view mode of chosen paths of the model, or in negative mode hides
 * what is on none of them. AddPath stores a path by its objects, Update finds the reps it leads
 * through, and GetTree merges the paths that are in place into a tree. Push gives a render a Walk,
 * which follows that tree down and up with the traversal and keeps one level for each rep it is
 * in. Changes to the paths drop the tree, so the next Push builds another, while running walks
 * keep theirs.
 */
#include "kernel/filters/l_ZelVisContextFilter.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/LowIntensity.h"
#include "kernel/filters/ZelVisContextFilterStrategy.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/RepClimb.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/viewpoints/ViewpointBag.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <unordered_map>

using namespace zel;

namespace {
// Whether it belongs to the model, rather than to the viewpoint, its lights or its highlights.
bool ShowsModel(const ZelRep& rep)
{
    // Update leaves such reps out of the paths and the walk doesn't hide them as strangers. Both
    // ask here, as they have to agree.
    return !dynamic_cast<const ViewpointBag*>(&rep) && !rep.IsAKindOf(Zel3DLightSourceRep::ClassName()) &&
           !rep.IsAKindOf(ZelVizBasePathElementRep::ClassName());
}
}

struct l_ZelVisContextFilter::Path {
    ZelRef<ZelPathElement> element;
    ZelVisContextFilterValue value;
    // Numbers start at 1, above the 0 of a node where no path has ended yet.
    unsigned int number; // the later ones have the higher
    std::vector<ZelRep_WR> reps;

    bool IsInPlace() const // whether the reps still lead from one to the next
    {
        for (size_t i = 0; i < reps.size(); ++i) {
            const ZelRep* const rep = reps[i].GiveRep();
            // The rep before was found alive in the previous round. A path whose reps haven't been
            // found yet has none and isn't in place, which makes Update look for them.
            if (!rep || (i > 0 && !IsChildOf(*rep, *reps[i - 1].GiveRep()))) return false;
        }
        return !reps.empty();
    }
};

// --- The tree that walks follow ---

struct l_ZelVisContextFilter::Node {
    ZelRep_WR rep;                                                 // it may end before the tree
    std::unordered_map<const ZelRep*, std::unique_ptr<Node>> sons; // by the addresses of theirs
    std::optional<ZelVisContextFilterValue> value;                 // where a path ends
    unsigned int number = 0;                                       // of that path

    const Node* GetSon(const ZelRep& of) const
    {
        const auto found = sons.find(&of);
        // The key is a bare address, which a new rep can get once the old one has ended, so the
        // node must also hold this very rep.
        return found != sons.end() && found->second->rep == &of ? found->second.get() : nullptr;
    }
    void Add(const Path& path)
    {
        // Goes down from the root and makes the nodes that are missing. The paths A-B and A-B-C
        // share the nodes A and B, and the values stand at B and C.
        Node* node = this;
        for (const ZelRep_WR& next : path.reps) {
            auto& son = node->sons[next.GiveRep()];
            if (!son) son = std::make_unique<Node>();
            son->rep = next;
            node = son.get();
        }
        if (path.number < node->number) return; // of several paths to one rep the latest counts
        node->value = path.value;
        node->number = path.number;
    }
    enum Validity { Valid, Ended, Elsewhere };
    Validity GetValidity(const Node* father) const
    {
        // This comes first because the root is published with a null father, which the lines below
        // would read.
        if (rep == nullptr) return Valid; // the root has never had one
        const ZelRep* const own = rep.GiveRep();
        if (!own) return Ended;
        // Sons of the root have no rep above them in the tree to be a child of.
        if (father->rep == nullptr) return Valid;
        const ZelRep* const above = father->rep.GiveRep();
        return above && IsChildOf(*own, *above) ? Valid : Elsewhere;
    }
    void Publish(ZelVisPublisher& publisher, const Node* father) const
    {
        if (publisher.BeginElement("ZelVisContextFilterData") < 0) return;
        publisher.AddObjectAttribute("rep", rep.GiveRep());
        publisher.AddIntAttribute("validity", GetValidity(father));
        if (value && publisher.BeginElement("ZelVisContextFilterPath") >= 0) {
            publisher.AddIntAttribute("lowint", value->lowint);
            publisher.AddIntAttribute("nopick", value->nopick);
            publisher.AddIntAttribute("invisible", value->invisible);
            publisher.EndElement("ZelVisContextFilterPath");
        }
        for (const auto& [below, son] : sons) son->Publish(publisher, this);
        publisher.EndElement("ZelVisContextFilterData");
    }
};

std::shared_ptr<const l_ZelVisContextFilter::Node> l_ZelVisContextFilter::GetTree()
{
    const std::scoped_lock lock(m_mutex);
    if (!m_tree) {
        // The tree is filled before it is shared and not touched afterwards, so walks read it
        // without the lock. Paths that aren't in place are left out until Update has found their
        // reps.
        const auto root = std::make_shared<Node>();
        for (const auto& [objects, path] : m_paths)
            if (path->IsInPlace()) root->Add(*path);
        m_tree = root;
    }
    return m_tree;
}

// --- A walk ---

class l_ZelVisContextFilter::Walk : public l_ZelVisFilter {
public:
    // The first level stands for the root: it decides about the reps at which paths begin.
    Walk(std::shared_ptr<const Node> tree, bool negative) : m_tree(std::move(tree)), m_levels{{m_tree.get(), negative}}
    {
    }

    bool IsFiltered(ZelRep& rep, ZelRender& render) override
    {
        const Level& level = m_levels.back();
        // A rep without parents is shown, and FilterRepresentation then ends the filtering for all
        // that is below it.
        if (!level.node || rep.GetNbParents() == 0) return false;
        const Node* const son = level.node->GetSon(rep);
        // In negative mode with the single path A-B, A is shown as it leads to B, while another
        // child C of A isn't in the tree and is hidden.
        if (!son) return level.hidesOthers && ShowsModel(rep);
        return son->value && (son->value->invisible || (son->value->nopick && render.IsPicking()));
    }

    void FilterRepresentation(ZelRep& rep, ZelRender& render) override
    {
        // Starts from what holds for the father. A rep that isn't in the tree keeps the father's
        // node, so the walk gets through reps that Update left out of the paths, such as a
        // viewpoint bag, to the ones it knows.
        Level below = m_levels.back();
        // The father's value must not be taken over, or the end of this rep would undo it a second
        // time.
        below.value = nullptr;
        if (below.node && rep.GetNbParents() == 0) {
            below.node = nullptr;
        } else if (const Node* const son = below.node ? below.node->GetSon(rep) : nullptr) {
            // Without sons no path leads further down, and a null node makes IsFiltered let
            // everything below pass.
            below.node = son->sons.empty() ? nullptr : son;
            if (son->value) {
                // At the end of a path all that is below belongs to it, so negative mode hides
                // nothing there.
                below.hidesOthers = false;
                below.value = &*son->value;
                // The word is kept before it is changed, for EndFilterRepresentation to put back.
                below.viewMode = render.GetViewModeWord();
                ChangeViewMode(*son->value, render);
                if (son->value->lowint) {
                    LowIntensity::Inherit(render, ZelInheritColor);
                    below.lowIntensity.HideMaterials(render);
                }
            }
        }
        // Pushed last, as the copy on the stack has to carry the old view mode and what
        // HideMaterials left in lowIntensity. A level is pushed also when nothing was applied, so
        // that the pop at the end matches.
        m_levels.push_back(below);
    }

    void EndFilterRepresentation(ZelRep&, ZelRender& render) override
    {
        Level level = m_levels.back();
        m_levels.pop_back();
        if (!level.value) return;
        // Undoes the steps of FilterRepresentation in reverse: materials, colour, then view mode.
        if (level.value->lowint) {
            level.lowIntensity.ShowMaterials(render);
            LowIntensity::Inherit(render, ZelEndColor);
        }
        render.SetViewModeWord(level.viewMode);
    }

private:
    // What holds for the children of a rep that the walk is in.
    struct Level {
        const Node* node;                                // their father; null: nothing more to do below
        bool hidesOthers;                                // those that aren't in the tree
        const ZelVisContextFilterValue* value = nullptr; // that was applied to the rep
        unsigned int viewMode = 0;                       // before that
        LowIntensity lowIntensity;
    };

    static void ChangeViewMode(const ZelVisContextFilterValue& value, ZelRender& render)
    {
        // The rows stand in the order of the overrides. Some bits show a thing and others leave it
        // out, so the same value can set one and clear another: false for the faces clears
        // ZelViewFaces, false for the third row sets ZelViewContextFilter1. An override that isn't
        // defined leaves its bit alone.
        constexpr struct {
            unsigned int bit;
            bool shows; // else it leaves out
        } bits[ZelVisContextFilterValue::OverrideCount] = {{ZelViewFaces, true},
                                                           {ZelViewEdges, true},
                                                           {ZelViewContextFilter1, false},
                                                           {ZelViewContextFilter2, false},
                                                           {ZelViewContextFilter3, false}};
        unsigned int word = render.GetViewModeWord();
        for (int i = 0; i < ZelVisContextFilterValue::OverrideCount; ++i)
            if (const auto& override = value.overrides[i]; override.defined)
                word = override.value == bits[i].shows ? word | bits[i].bit : word & ~bits[i].bit;
        render.SetViewModeWord(word);
    }

    // Keeps the nodes and values that the levels point to, even after the filter has gone on to
    // another tree. It must stay declared before m_levels, whose first level is made from it.
    const std::shared_ptr<const Node> m_tree;
    std::vector<Level> m_levels;
};

void l_ZelVisContextFilter::Push(ZelRepRender&, ZelVisFiltersStack& stack)
{
    // A walk holds the state of one traversal, so each push makes its own. The reference here ends
    // with the statement, and the stack's keeps the walk.
    stack.Push(ZelRef<Walk>::Take(new Walk(GetTree(), m_negative)).Get());
}

void l_ZelVisContextFilter::Pop(ZelRepRender&, ZelVisFiltersStack& stack) { stack.Pop(); }

// --- Paths ---

l_ZelVisContextFilter::l_ZelVisContextFilter(ZelVisContextFilterStrategy& strategy, unsigned int negativeMode)
    : m_strategy(ZelRef<ZelVisContextFilterStrategy>::Share(&strategy)), m_negative(negativeMode != 0)
{
}

// Defined here because the unique_ptrs in the map need the complete Path.
l_ZelVisContextFilter::~l_ZelVisContextFilter() = default;

l_ZelVisContextFilter::Objects l_ZelVisContextFilter::GetObjects(ZelPathElement& path)
{
    Objects objects;
    // Reading moves the path's own iterator, so it is set back to the top first.
    path.InitToTopElement();
    while (const ZelBaseUnknown* const object = path.NextChildElement()) objects.push_back(object);
    return objects;
}

bool l_ZelVisContextFilter::IsOnTheWay(const Objects& objects) const
{
    // Paths that begin with these objects sort directly from them on, so one lookup is enough:
    // with A-B and A-C-D stored, A-C finds A-C-D, which begins with it.
    const auto next = m_paths.lower_bound(objects);
    return next != m_paths.end() && next->first.size() >= objects.size() &&
           std::equal(objects.begin(), objects.end(), next->first.begin());
}

void l_ZelVisContextFilter::AddPath(ZelPathElement& path, ZelVisContextFilterValue value)
{
    // In negative mode the paths name what stays visible, so they can't hide anything themselves.
    if (m_negative) value.invisible = false;
    const Objects objects = GetObjects(path);
    if (objects.empty()) return;
    const std::scoped_lock lock(m_mutex);
    auto& known = m_paths[objects];
    // A known path keeps its number and its reps: a new value doesn't make it count as later than
    // other paths to the same rep.
    if (known)
        known->value = value;
    else
        known.reset(new Path{ZelRef<ZelPathElement>::Take(path.Clone()), value, ++m_added, {}});
    m_tree = nullptr;
}

HRESULT l_ZelVisContextFilter::RemovePath(ZelPathElement& path)
{
    const Objects objects = GetObjects(path);
    // An object path that merely leads to stored ones gives S_OK, though nothing is erased. With
    // A-B-C stored, A-B succeeds and A-X fails.
    if (!objects.empty() && !IsOnTheWay(objects)) return E_FAIL;
    const std::scoped_lock lock(m_mutex);
    if (m_paths.erase(objects)) m_tree = nullptr;
    return S_OK;
}

void l_ZelVisContextFilter::Empty()
{
    const std::scoped_lock lock(m_mutex);
    m_paths.clear();
    m_tree = nullptr;
}

bool l_ZelVisContextFilter::IsPathVisible(ZelPathElement& path) const
{
    Objects objects = GetObjects(path);
    if (objects.empty() || (m_negative && IsOnTheWay(objects))) return true;
    // Looks at the path itself and then at ever shorter beginnings. If A is stored as invisible,
    // A-B-C is cut to A-B and then to A, where it turns out hidden. In negative mode any stored
    // beginning makes it visible.
    for (; !objects.empty(); objects.pop_back())
        if (const auto above = m_paths.find(objects); above != m_paths.end()) {
            if (m_negative) return true;
            if (above->second->value.invisible) return false;
        }
    return !m_negative;
}

bool l_ZelVisContextFilter::Update()
{
    const std::scoped_lock lock(m_mutex);
    bool hasFoundOthers = false;
    for (const auto& [objects, path] : m_paths) {
        if (path->IsInPlace()) continue;
        ZelRepPath found;
        m_strategy->ComputeRepPath(found, path->element.Get());
        decltype(path->reps) reps; // all or none, should memory be short
        // A null entry is kept on purpose: it leaves the path out of place, so the next Update
        // tries again.
        for (int i = 0; i < found.Size(); ++i)
            if (!found[i] || ShowsModel(*found[i])) reps.emplace_back(found[i]);
        const auto giveRep = [](const ZelRep_WR& rep) { return rep.GiveRep(); };
        // Paths that had no reps and still get none count as unchanged, so they don't report a
        // change at every Update.
        hasFoundOthers |= !std::ranges::equal(reps, path->reps, {}, giveRep, giveRep);
        path->reps = std::move(reps);
        m_tree = nullptr;
    }
    return hasFoundOthers;
}

// --- Report ---

HRESULT l_ZelVisContextFilter::Publish(ZelVisPublisher& publisher)
{
    if (publisher.BeginElement("ZelVisContextFilter") < 0) return E_FAIL;
    publisher.AddIntAttribute("negativemode", m_negative);
    GetTree()->Publish(publisher, nullptr);
    PublishObjects(publisher, {});
    publisher.EndElement("ZelVisContextFilter");
    return S_OK;
}

void l_ZelVisContextFilter::PublishObjects(ZelVisPublisher& publisher, const Objects& father) const
{
    if (publisher.BeginElement("ZelVisContextFilterModelData") < 0) return;
    publisher.AddObjectAttribute("object", father.empty() ? nullptr : father.back());
    const ZelBaseUnknown* last = nullptr;
    for (auto path = m_paths.lower_bound(father); path != m_paths.end(); ++path) {
        const Objects& objects = path->first;
        if (objects.size() < father.size() || !std::equal(father.begin(), father.end(), objects.begin())) break;
        // The map is sorted, so paths with the same next object stand together and comparing with
        // the last one is enough. With A-B, A-C and D stored, the root gives A once and then D.
        if (objects.size() == father.size() || objects[father.size()] == last) continue;
        last = objects[father.size()];
        PublishObjects(publisher, Objects(objects.begin(), objects.begin() + long(father.size()) + 1));
    }
    publisher.EndElement("ZelVisContextFilterModelData");
}
