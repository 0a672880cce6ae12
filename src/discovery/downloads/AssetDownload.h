// The download of one asset of a request, with its reports.
#pragma once

#include "discovery/downloads/ProgressReporter.h"
#include "platform/assetlane/ALAsset.h"

// How far a request has come.
struct DownloadTally {
  int64_t assetCount = 0;
  int64_t processedCount = 0;
  int64_t downloadedSize = 0;
};

// Returns when the download has ended, failed or was cancelled: false when the handler has asked to stop.
// The tally gets the asset's size unless the handler declined it beforehand.
bool DownloadAsset(const ALAsset& asset, ProgressReporter& reporter, DownloadTally& tally);
