// The size of the picture. Screen positions are pixels from the bottom left corner, y up. Main thread only.
#pragma once
#include "engine/Math.h"

namespace Drovix::Engine::Screen {

/// The size is 1280 by 720 until a device, or a test, says otherwise. Never less than one pixel.
Vector2 Size();
inline float Width() { return Size().X; }
inline float Height() { return Size().Y; }
inline float ShorterSide() { return Width() < Height() ? Width() : Height(); }
void SetSize(Vector2Int p_pixels);

/// Dots per inch: 96 until a device says otherwise.
float Dpi();
void SetDpi(float p_dotsPerInch);  ///< ignores zero: some displays don't know

}
