#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// A model id behind an interface. Each kind keeps one form of it and ignores the others.
class ZelIdentificator : public ZelBaseUnknown {
    ZEL_CLASS(ZelIdentificator, ZelBaseUnknown)
    virtual int GetIntId() const = 0;
    virtual void* GetVoidId() const = 0;
    virtual ZelBaseUnknown* GetId() const = 0;
    virtual void SetModelId(int id) = 0;
    virtual void SetModelId(void* id) = 0;
    virtual void SetModelId(ZelBaseUnknown* object) = 0;
};

class ZelIntIdentificator : public ZelIdentificator {
    ZEL_CLASS(ZelIntIdentificator, ZelIdentificator)
    ZelIntIdentificator(int id = 0) : m_id(id) {}
    int GetIntId() const override { return m_id; }
    void* GetVoidId() const override { return nullptr; }
    ZelBaseUnknown* GetId() const override { return nullptr; }
    void SetModelId(int id) override { m_id = id; }
    void SetModelId(void*) override {}
    void SetModelId(ZelBaseUnknown*) override {}

private:
    int m_id;
};

class ZelVoidIdentificator : public ZelIdentificator {
    ZEL_CLASS(ZelVoidIdentificator, ZelIdentificator)
    ZelVoidIdentificator(void* id = nullptr) : m_id(id) {}
    int GetIntId() const override { return 0; }
    void* GetVoidId() const override { return m_id; }
    ZelBaseUnknown* GetId() const override { return nullptr; }
    void SetModelId(int) override {}
    void SetModelId(void* id) override { m_id = id; }
    void SetModelId(ZelBaseUnknown*) override {}

private:
    void* m_id;
};
