#pragma once

class ZelBaseUnknown;
enum ZelIdentType : int; // the application's own kinds

// Identities of the sub-elements of a body. This base knows none.
class ZelBodyIdentificators {
public:
    virtual ~ZelBodyIdentificators() = default;
    virtual void Empty() {}
    virtual int GetIdentCount(ZelIdentType) const { return 0; }
    virtual int AddIdent(ZelIdentType, ZelBaseUnknown*) { return 0; }
    virtual ZelBaseUnknown* GetIdent(ZelIdentType, const int) const { return nullptr; }
    virtual ZelBaseUnknown* GetIdent(const int) const { return nullptr; }
    virtual int GetIndex(ZelIdentType, ZelBaseUnknown*) const { return -1; }
    virtual int GetIndex(ZelBaseUnknown*) const { return -1; }
    virtual int GetEdgeIndex(ZelBaseUnknown*) const { return -1; }
};
