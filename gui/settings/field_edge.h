#pragma once

// All fields end at one edge. Behind it there is room for one button.
constexpr int field_gap = 12;
constexpr int button_width = 28;
