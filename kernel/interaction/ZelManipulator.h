#pragma once

#include "platform/commands/ZelCommand.h"

class ZelRep;

// The command that makes reps interactive. Reps are links: they tell the manipulator when they die, and it lets go of
// them when it ends.
class ZelManipulator : public ZelCommand {
    ZEL_CLASS(ZelManipulator, ZelCommand)
    ZelManipulator(ZelCommand* father, const ZelString& name, ZelRep* rep);
    ~ZelManipulator() override;

    ZelRep* GetRep() const { return m_rep; }
    void DereferenceRep(ZelRep* rep); // the rep is dying or changes its manipulator

private:
    ZelRep* m_rep;
};
