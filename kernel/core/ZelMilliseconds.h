#pragma once

// A clock that never goes back. It wraps after weeks, so only differences mean something: subtract as unsigned.
int GetTimeInMilliseconds();
