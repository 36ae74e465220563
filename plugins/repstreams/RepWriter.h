#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsFormat.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/ShownReps.h"

#include <map>
#include <string>
#include <typeindex>
#include <unordered_map>

class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelRep;
template<class T> class list;
namespace zel {
class AffineMatrix;
struct RepForm;

// Writes a rep and all that lies below it. A rep with several parents is written once. What has to be left out is
// counted by its kind.
class RepWriter {
public:
    RepWriter(ZelStreamer& stream, const ZelWQSSetting* setting) : stream(stream), setting(setting)
    {
        stream.SetTextures(!setting || setting->GetTextureFlag());
    }

    // With its class tag, unless the caller has it; false, and nothing written, when its class has no form.
    bool WriteRep(ZelRep& rep, bool withTag = true);
    void WriteTextures() { ::WriteTextures(stream, m_measured); } // behind all reps
    void WriteChildren(const list<ZelRep>* children);
    void WriteMatrix(const AffineMatrix* matrix);
    void WritePrimitive(ZelGraphicPrimitive* primitive);
    void LeaveOut(const std::string& what) { ++m_leftOut[what]; } // it has no form in files
    void TakeOver(const RepWriter& part);                         // what a part of the whole couldn't write
    void Report() const;                                          // on standard error
    HRESULT GetResult() const { return !m_refusal.empty() ? E_FAIL : m_leftOut.empty() ? S_OK : S_FALSE; }

    ZelStreamer& stream;
    const ZelWQSSetting setting;

private:
    struct Known {
        const RepForm* form;
        bool isForeign; // another library writes it
    };
    struct Shared {
        unsigned int number = 0;
        double size = 0;
    };
    // What the texture coordinates of a rep follow from: the material in force, how strongly it holds, and when any of
    // that has changed.
    struct Textures {
        const ZelGraphicMaterial* material = nullptr;
        int level = 0;
        unsigned int change = 0;
    };
    Textures FindTextures(ZelRep& rep) const;
    ZelOwned<ZelRep> CopyWithTextures(const RepForm& form, ZelRep& rep);

    Known Find(const ZelRep& rep);
    void NameLost(const ZelGraphicPrimitive& primitive);
    void NameLostDecoration(const ZelGraphicPrimitive& primitive);
    const char* FindUnwanted(ZelRep& rep) const; // the kind that the settings leave out; null: they don't

    std::unordered_map<std::type_index, Known> m_known;
    std::unordered_map<const ZelRep*, Shared> m_shared;
    std::map<std::string, int> m_leftOut, m_unwanted; // and how often
    std::string m_refusal;                            // why nothing may be kept of what has been written
    ShownReps m_shown;
    int m_depth = 0;
    Textures m_textures;                    // below the reps that are being written
    MeasuredReps m_measured;                // boxes and cylinders with textures
    std::vector<ZelOwned<ZelRep>> m_copies; // of some of these
};
}
