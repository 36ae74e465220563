#include "examples/viewer/PartBags.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"

std::vector<Zel3DBagRep*> MakePartBags(Zel3DBagRep& scene, int assemblies)
{
    std::vector<Zel3DBagRep*> parts;
    const list<ZelRep> children = *scene.GetChildren();
    for (int i = 0; i < children.Count(); ++i) { // all are put back in their order
        ZelRep* child = children[i];
        auto* part = dynamic_cast<Zel3DBagRep*>(child);
        const bool isAssembly = part && assemblies > 0;
        if (isAssembly) {
            const std::vector<Zel3DBagRep*> below = MakePartBags(*part, assemblies - 1);
            parts.insert(parts.end(), below.begin(), below.end());
        }
        if (!part && child->IsAKindOf(ZelSurfacicRep::MetaObject())) {
            part = new Zel3DBagRep;
            part->AddChild(*child);
        }
        scene.RemoveChild(*child);
        scene.AddChild(part ? *part : *child);
        if (part && !isAssembly) parts.push_back(part);
    }
    return parts;
}
