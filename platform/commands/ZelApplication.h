#pragma once

class ZelCommand;
struct _XtAppStruct; // behind Xt's XtAppContext: no Xt header needed here

// The program's link to its event loop, for timeouts of commands; made after XtAppInitialize. Viewers need none.
class ZelApplication {
public:
    explicit ZelApplication(_XtAppStruct* context);
    ~ZelApplication(); // removes its timeouts
    ZelApplication(const ZelApplication&) = delete;
    ZelApplication& operator=(const ZelApplication&) = delete;
    static ZelApplication* MainApplication(); // the one alive, or null

    // Once, on the GUI thread; dropped when command dies first. A null command never does.
    void AddTimeOut(int milliseconds, ZelCommand* command, void* data, void (*function)(void*));
    static void Forget(ZelCommand* command); // drops its timeouts
    void EndTransactionSoon();               // empties the cleaner's queue from the event loop

private:
    _XtAppStruct* m_context;
    bool m_endsTransaction = false;
};
