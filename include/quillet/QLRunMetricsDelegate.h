// Metrics delegates change the room that text takes, cluster by cluster (kQLRunMetricsDelegateAttributeName).
//
// Adjacent runs of a line that have the same delegate are one group. The handlers are called for each group,
// on the thread that makes the line: also for lines that are only made to find a line break, and again for
// copies with other attributes. Justified, truncated and other parts of a line keep the room that it has.
#pragma once

#include <quillet/QLRun.h>

#include <functional>

using QLRunMetricsDelegateRef = const struct QLRunMetricsDelegate*;

// Each of them may be empty.
struct QLRunMetricsHandlers {
  // Hears of the group: its measures, and its position in the line. Returns the context for the other two, an
  // object that the library releases after them, or null.
  std::function<PLTypeRef(PLIndex clusterCount, PLRange characters, double width, double position,
                          double ascent, double descent)>
      beginClusterModificationHandler;
  // Called in the order of the text; the glyphs are those of the run. Returns what to add to the advance of
  // the cluster. Changes of ascent and descent hold for this run, and are handed to the following calls.
  std::function<double(PLTypeRef context, PLRange characters, QLRunRef run, double* ascent, PLRange glyphs,
                       double* descent, double advance)>
      clusterModificationHandler;
  std::function<void(PLTypeRef context)> endClusterModificationHandler;
};

extern "C" {
PL_EXPORT PLTypeID QLRunMetricsDelegateGetTypeID();
PL_EXPORT QLRunMetricsDelegateRef
QLRunMetricsDelegateCreate(const QLRunMetricsHandlers& handlers);  // copies them
PL_EXPORT void QLRunMetricsDelegateCopyHandlers(QLRunMetricsDelegateRef delegate,
                                                QLRunMetricsHandlers* handlers);
// For lines that are made from now on. Any thread may call it, and so may a handler.
PL_EXPORT void QLRunMetricsDelegateSetHandlers(QLRunMetricsDelegateRef delegate,
                                               const QLRunMetricsHandlers& handlers);
}
