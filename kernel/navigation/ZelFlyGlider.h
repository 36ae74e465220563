#pragma once

#include "platform/mathematics/ZelMathVector.h"

class Zel3DViewpoint;

// What flies and walks through a scene: a position with a frame, moved by a velocity, three rates of turning and, for
// walkers, a fall. It starts from a viewpoint and is written back into it after each step.
//
// Rates and velocities count for 30 milliseconds. A step of less time counts as long as that, so flights are faster
// where frames take less.
class ZelFlyGlider {
public:
    ZelFlyGlider() = default;
    ZelFlyGlider(const ZelFlyGlider& other); // without its absolute mode

    void UpdateFromViewpoint(const Zel3DViewpoint& viewpoint);
    void UpdateViewpoint(Zel3DViewpoint& viewpoint); // numbers that aren't finite start anew instead

    // One step: ask for the next position, correct drift and fall, move, turn, write it back.
    ZelMathPointf GetNextPosition(unsigned int milliseconds) const;
    void UpdatePosition(unsigned int milliseconds);
    void UpdateSpeed(unsigned int milliseconds); // turns the frame, too

    void SetVelocity(float velocity) { _velocity = velocity; }
    float GetVelocity() const { return _velocity; }
    void MultiplySpeed(float factor) { _velocity *= factor; }
    void Accelerate(float acceleration) { _acceleration = acceleration; }
    void RevertWay() { _wayFactor = -_wayFactor; }
    void Turn(float rate) { _turnSpeed = rate; } // to the left
    void Pull(float rate) { _pullSpeed = rate; } // up
    void Bank(float rate) { _bankSpeed = rate; } // up falls to the left
    // From now on the angles add up from the present frame, so that no error does.
    void SetAbsoluteMode(int mode);
    int GetAbsoluteMode() const { return _absoluteMode; }

    // For the owner, who also levels the frame.
    ZelMathPointf _eyePosition;
    ZelMathDirectionf _sight, _up{0, 0, 1}, _left{0, 1, 0};
    ZelMathVectorf _drift;        // added in each step
    int _gravityOn = 0;           // it walks: its own motion keeps the height
    int _onGround = 0;            // it doesn't fall
    ZelMathVectorf _fallVelocity; // for one step, however long that takes
    ZelMathVectorf _gravityStep;  // downwards: what the fall gains
    ZelMathVectorf _spinVector;   // a turn about a line, by the vector's length
    ZelMathPointf _spinCenter;
    float _turnSpeed = 0, _pullSpeed = 0, _bankSpeed = 0;

private:
    ZelMathPointf Move(unsigned int milliseconds, const ZelMathVectorf& fallVelocity) const;
    ZelMathVectorf GetNextFall(unsigned int milliseconds) const;
    void Spin(float units);
    bool Recover(const Zel3DViewpoint& viewpoint);

    float _velocity = 1, _acceleration = 0, _wayFactor = 1;
    int _absoluteMode = 0;
    ZelMathDirectionf _referenceSight, _referenceUp, _referenceLeft;
    float _turnAngle = 0, _pullAngle = 0, _bankAngle = 0;
};
