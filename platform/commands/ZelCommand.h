#pragma once

#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelNotification.h"
#include "platform/framework/ZelString.h"

#include <memory>

// A named node with an optional father that sends and receives notifications: base of viewers, manipulators, viewpoint
// editors and the cluster engine. Commands live on the heap and on the GUI thread. Classes keep ZelCommand as their
// first, non-virtual base.
class ZelCommand : public ZelEventSubscriber {
    ZEL_CLASS(ZelCommand, ZelBaseUnknown)
    explicit ZelCommand(ZelCommand* father = nullptr, const ZelString& name = ZelString());
    ~ZelCommand() override; // callbacks, timeouts and deferred deletion that name this command go with it

    ZelCommand* GetFather() const { return m_father; } // null when it has none, or when it has died
    void SetFather(ZelCommand* father);
    const ZelString& GetName() const { return m_name; }
    void SetName(const ZelString& name) { m_name = name; }

    // Delivers before it returns; nothing when either is null. n stays the sender's.
    void SendNotification(ZelCommand* to, ZelNotification* n);
    virtual void AnalyseNotification(ZelCommand* from, ZelNotification* n); // first receiver of a delivery; empty here

    // Calls method on this command when sender sends it a notification of that class or of one derived from it.
    template<class Command> void AddAnalyseNotificationCB(ZelCommand* sender, const char* notificationClass,
                                                          void (Command::*method)(ZelCommand*, ZelNotification*, void*),
                                                          void* data = nullptr)
    {
        AddAnalysis(sender, notificationClass, static_cast<AnalysisMethod>(method), data);
    }
    // Allowed inside that very callback; harmless when there is none.
    template<class Command>
    void RemoveAnalyseNotificationCB(ZelCommand* sender, const char* notificationClass,
                                     void (Command::*method)(ZelCommand*, ZelNotification*, void*),
                                     void* data = nullptr)
    {
        RemoveAnalysis(sender, notificationClass, static_cast<AnalysisMethod>(method), data);
    }

    // Release() later, when the outermost transaction ends; asking twice is harmless.
    virtual void RequestDelayedDestruction();
    // Manipulators answer with a reference added; null here.
    virtual ZelBaseUnknown* SendCommandSpecificObject(const char* className, ZelNotification* n);

    int IsCapture() const; // those of ZelRecord::GetMain(), 0 without it
    int IsReplay() const;

private:
    using AnalysisMethod = void (ZelCommand::*)(ZelCommand*, ZelNotification*, void*);
    struct Analysis;
    struct Callbacks;
    Callbacks& GetCallbacks();
    void AddAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data);
    void RemoveAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data);

    ZelCommand* m_father = nullptr;
    ZelCommand* m_firstChild = nullptr; // the others are linked, so that each of many leaves at once
    ZelCommand *m_next = nullptr, *m_previous = nullptr;
    std::unique_ptr<Callbacks> m_callbacks; // null: none was ever added
    ZelString m_name;
    bool m_destructionRequested = false;
    int m_queued = 0; // how many times it waits in the cleaner
    friend struct ZelCleaner;
};

// Takes orphans as father and swallows what they send.
class ZelCommandSelector : public ZelCommand {
    ZEL_CLASS(ZelCommandSelector, ZelCommand)
    static ZelCommand* GetCommandSelectorInstance(); // never null, lives as long as the process
};

void ZelCommandDeletion(ZelCommand* command); // RequestDelayedDestruction() on it; null is harmless
