// The properties of an image as files hold them: the TIFF and Exif dictionaries in an Exif block, the IPTC
// dictionary in an XMP packet. Readers add what they find to the properties and pass over what is damaged.
#pragma once

#include <tracery/DRImageProperties.h>

#include <string>

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLDictionary.h"

// A block begins with its TIFF header.
std::string WriteExifBlock(const PLDictionary& properties);
void ReadExifBlock(TableView block, PLMutableDictionary& properties);

std::string WriteXMPPacket(const PLDictionary& properties);  // empty when there is nothing to tell
void ReadXMPPacket(TableView packet, PLMutableDictionary& properties);
