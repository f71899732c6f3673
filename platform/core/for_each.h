#pragma once

// FOR_EACH(DO, A, B, C) is DO(A); DO(B); DO(C), for up to 340 names.
//
// A macro cannot call itself. So FOR_EACH_STEP leaves a call for the rest of the names that is not complete yet. Each
// FOR_EACH_1 reads the text again, which completes one such call.
//
// The compiler takes this file for a system header: where a name is wrong, its message shows the name, and not every
// step that led there.
#pragma GCC system_header

#define FOR_EACH(...) FOR_EACH_SCAN(FOR_EACH_STEP(__VA_ARGS__))
#define FOR_EACH_STEP(DO, Name, ...) DO(Name) __VA_OPT__(; FOR_EACH_REST FOR_EACH_WAIT()(DO, __VA_ARGS__))
#define FOR_EACH_REST() FOR_EACH_STEP
#define FOR_EACH_WAIT

#define FOR_EACH_SCAN(...) FOR_EACH_64(FOR_EACH_64(FOR_EACH_64(FOR_EACH_64(__VA_ARGS__))))
#define FOR_EACH_64(...) FOR_EACH_16(FOR_EACH_16(FOR_EACH_16(FOR_EACH_16(__VA_ARGS__))))
#define FOR_EACH_16(...) FOR_EACH_4(FOR_EACH_4(FOR_EACH_4(FOR_EACH_4(__VA_ARGS__))))
#define FOR_EACH_4(...) FOR_EACH_1(FOR_EACH_1(FOR_EACH_1(FOR_EACH_1(__VA_ARGS__))))
#define FOR_EACH_1(...) __VA_ARGS__
