#pragma once

class ZelCommand;
class ZelNotification;

void ZelNotifierTransactionMode(int mode, int reserved); // (-1, 0) opens a transaction, (0, 0) closes it; they nest

namespace zel {
// A transaction as long as a scope. What must not die inside a running call waits for the end of the outermost one.
class Transaction {
public:
    Transaction() { ZelNotifierTransactionMode(-1, 0); }
    ~Transaction() { ZelNotifierTransactionMode(0, 0); }
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
};
}

// What dies when the outermost transaction ends: notifications first, then commands. What is handed over while none is
// open waits for the end of the next one, or for the event loop when there is a ZelApplication.
struct ZelCleaner {
    // Takes over the caller's reference; call it before sending.
    static void DeleteOnTransactionEnd(ZelNotification* n);
    static void DeleteOnTransactionEnd(ZelCommand* command); // the same; asked by RequestDelayedDestruction
    static void Forget(ZelCommand* command);                 // it has died by itself
    static void Flush();                                     // empties the queue now; for the end of tests and programs
};
