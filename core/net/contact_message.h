#pragma once

#include "core/base/string.h"

class ZXMLItem;

// User feedback to the maker's server. Each call blocks until the server replies or ZSocketStream times out, and throws
// at once when the page has no host. A refusal throws with the server's text.

/// The contact page. The server accepts what is signed with its own factor.
struct ZContactPage {
  ZString address;
  int32_t checkFactor = 0x2F6E2B1;
};

struct ZContactMessage {
  ZString email;  // may be empty
  ZString text;
  ZString subject;
  ZString attachmentName;  // empty: none
  ZString attachment;
  bool isAttachmentHex = false;
};

void SubmitContactMessage(const ZContactPage& page, const ZContactMessage& message);

/// Both throw "You did not specify any note." when there is none.
void RequireNote(const ZString& note);
void SubmitNote(const ZContactPage& page, const ZString& subject, const ZString& note, const ZString& email);

/// What a user says about a preset.
struct ZPresetNote {
  ZString name;
  ZString email;
  ZString website;
  ZString notes;
};

void SubmitPresetNote(const ZContactPage& page, const ZString& subject, const ZPresetNote& note, const ZXMLItem& preset,
                      const ZString& attachmentName);
