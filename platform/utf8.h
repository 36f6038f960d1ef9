#pragma once

namespace platform {

// True for each byte of a UTF-8 character but its first: a text must not be cut before such a one.
constexpr bool continuesCharacter(char byte) { return (byte & 0xC0) == 0x80; }

}  // namespace platform
