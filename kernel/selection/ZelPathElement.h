// What the user has chosen, in terms of the application's model: its objects from a root down to a leaf. Selections,
// highlights and context filters travel as such paths; reps know the way back to them.
#pragma once

#include "platform/commands/ZelApplicationTypes.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"

#include <memory>
#include <unordered_set>
#include <vector>

class ZelPathElement;
class ZelListPtrZelPathElement : public ZelColl<ZelPathElement*> { // holds no references
public:
    using ZelColl::ZelColl;
};

// Each level has a main object and may have brothers, so that one path can stand for several leaves. Objects are kept
// and compared by what stands behind their interfaces. No call takes an object in twice, as main objects or as brothers
// of one level; a call that can't apply changes nothing.
class ZelPathElement : public ZelBaseUnknown {
    ZEL_CLASS(ZelPathElement, ZelBaseUnknown)
    explicit ZelPathElement(const ZelBaseUnknown* object = nullptr);
    ZelPathElement(const ZelPathElement& other);            // without its interactive context
    ZelPathElement& operator=(const ZelPathElement& other); // the same; the cursor goes to the first brother at the top
    ~ZelPathElement() override;
    virtual ZelPathElement* Clone(); // the caller's
    uint32_t AddRef() override;
    uint32_t Release() override;

    // Building. The cursor goes to what was added.
    virtual void AddFatherElement(const ZelBaseUnknown* father, const ZelBaseUnknown* child = nullptr); // null: on top
    virtual void AddChildElement(const ZelBaseUnknown* child, const ZelBaseUnknown* father = nullptr);  // null: as leaf
    virtual void AddBrotherElement(const ZelBaseUnknown* brother,
                                   const ZelBaseUnknown* element = nullptr); // behind it; null: at the cursor's level
    virtual void RemoveElement(const ZelBaseUnknown* object); // with its level, or with the brothers behind it
    virtual void RemoveChildElement(const ZelBaseUnknown* object) { RemoveElement(object); }
    void Last(); // leaves the leaf out, without removing it
    void Next(); // takes it in again
    void Reverse();

    // The cursor: it starts before the top, and all answers are null beyond the ends. No answer carries a reference.
    void InitToTopElement() { MoveTo(-1, -1); }
    ZelBaseUnknown* NextChildElement(); // also through what Last left out
    void InitToLeafElement() { MoveTo(m_length, -1); }
    ZelBaseUnknown* NextFatherElement();
    ZelBaseUnknown* NextRightElement(); // main object, its brothers, the next level
    ZelBaseUnknown* NextLeftElement();  // and back
    ZelBaseUnknown* CurrentElement() const;
    ZelBaseUnknown* CurrentBigBrother() const; // the main object of its level
    void GetPosition(int* level, int* brother) const;

    void InitToTopObject() { InitToTopElement(); }
    ZelBaseUnknown* NextChildObject() { return NextChildElement(); }
    ZelBaseUnknown* GetNextChildObject() { return NextChildElement(); }
    void InitToLeafObject() { InitToLeafElement(); }
    ZelBaseUnknown* NextFatherObject() { return NextFatherElement(); }
    ZelBaseUnknown* GetNextFatherObject() { return NextFatherElement(); }
    ZelBaseUnknown* CurrentObject() const { return CurrentElement(); }
    ZelBaseUnknown* GetCurrentObject() const { return CurrentElement(); }

    int FindElement(const ZelBaseUnknown* object);                   // moves the cursor there, if it is in the path
    list<ZelBaseUnknown>* BrotherList(const ZelBaseUnknown* object); // of a main object; the path's own
    std::unique_ptr<list<ZelBaseUnknown>> ChildrenList(const ZelBaseUnknown* object) const; // all of the level below
    bool operator==(const ZelPathElement& other) const;                                     // the same main objects

    // --- The nearest object that answers an interface or a class, from the leaf upwards, brothers first ---
    virtual ZelBaseUnknown* FindElement(const GUID& iid); // moves the cursor there; the interface is the caller's
    virtual ZelBaseUnknown* FindObject(const GUID& iid) { return FindElement(iid); }
    ZelBaseUnknown* SearchObject(const char* className);
    virtual HRESULT Search(const GUID& iid, void** out); // E_NOINTERFACE and null
    // The path down to it, without brothers; the caller's. With several names, the first one that it answers counts,
    // numbered from 1.
    ZelPathElement* GetSubPath(const char* className) const;
    virtual ZelPathElement* GetSubPath(const ZelListValZelString names, int& nameIndex) const;
    // For repeated searches with names: so many objects are passed over. Brothers on the level where that ends are put
    // into the order of the names first.
    virtual void SetOffsetForSearch(int delta);

    virtual void SetInteractiveContext(ZelVisInteractiveContext context) { m_context = context; }
    virtual ZelVisInteractiveContext GetInteractiveContext() { return m_context; }

    static void SetCurrent(ZelPathElement& path); // known until it dies
    static ZelPathElement* GetCurrent();

protected:
    bool m_comparesLeaves = false; // leaves also count as the same when they say so themselves

private:
    struct Level {
        explicit Level(ZelBaseUnknown* object) : object(ZelRef<ZelBaseUnknown>::Share(object)) {}
        Level(const Level& other);
        Level& operator=(const Level&) = delete;
        ~Level() { RemoveBrothersFrom(0); }
        void RemoveBrothersFrom(int first);
        bool HasBrother(const ZelBaseUnknown* brother);

        ZelRef<ZelBaseUnknown> object;
        list<ZelBaseUnknown> brothers; // each with a reference
        bool isHandedOut = false;      // callers may change the list

    private:
        std::unordered_set<const ZelBaseUnknown*> m_known; // many brothers, as long as there are as many
    };

    // Calls found(object) from the leaf upwards until it answers true, after so many objects. Answers that place.
    struct Place {
        int level = -1, brother = -1;
    };
    template<class Found> Place FindFrom(int offset, Found found) const;
    ZelPathElement* CopyDownTo(const Place& place) const;
    ZelBaseUnknown* GetObject(const Place& place) const;

    int GetCount() const { return int(m_levels.size()); }
    int Locate(const ZelBaseUnknown* implementation) const; // its level as a main object, or -1
    ZelBaseUnknown* GetMain(int level) const;
    void Insert(int level, ZelBaseUnknown* object);
    void MoveTo(int level, int brother) { m_level = level, m_brother = brother; }
    void CopyLevels(const ZelPathElement& other);

    std::vector<std::unique_ptr<Level>> m_levels; // their brother lists are handed out, so they stay where they are
    int m_length = 0;                             // how many of them form the path
    int m_level = -1;
    int m_brother = -1; // -1: the main object
    int m_searchOffset = 0;
    ZelVisInteractiveContext m_context = ZelVisInteractiveContextNone;
};
