// A program's own cairo context. Tracery borrows it for one drawing at a time.
#pragma once

#include <span>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRPath.h"
#include "platform/tracery/PixelCanvas.h"

class CairoHost {
 public:
  struct Clip {
    DRRect rect;
    DRAffineTransform toPixels;
  };

  explicit CairoHost(cairo_t* cairo) : fCairo(cairo) {}

  // From the program's user space to the pixels of its surface, device scale included.
  DRAffineTransform toPixels() const;
  // The matrix under which cairo takes pixels. Only while the context is borrowed.
  const DRAffineTransform& fromPixels() const { return fFromPixels; }

  const PixelCanvas* canvas();  // null where only cairo can draw, and while the context is borrowed

  // In between, the program leaves its context alone, which is asked for the matrix and the clip only once.
  // Calls nest.
  void beginSession();
  void endSession() { --fSessions; }

  // In between, cairo has the state of a new context that takes pixels, with the program's clip and these.
  // Calls nest.
  void borrow(std::span<const Clip> clips);
  void giveBack();

 private:
  cairo_t* const fCairo;  // the drawing context keeps it
  int fDepth = 0, fSessions = 0;
  DRAffineTransform fToPixels, fFromPixels;
  std::unique_ptr<cairo_path_t, CairoDestroy<cairo_path_destroy>> fPath;  // cairo_save does not keep it
  bool fHasCurrentPoint = false;
  std::optional<PixelCanvas> fCanvas;
};
