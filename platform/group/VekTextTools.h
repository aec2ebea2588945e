#pragma once

#include <string>

// What the two string classes share. `unicode` keeps characters of several bytes whole where a text is cut.
bool VekCopyText(const std::string& text, char* buffer, int& size, bool unicode);
void VekReplaceText(std::string& text, const std::string& from, const std::string& to);
void VekResizeText(std::string& text, int width, char fill, bool unicode);
int VekSearchText(const std::string& text, const std::string& part, int start);
// `format` holds one conversion of an integer, perhaps between other characters; only a whole match counts.
int VekTextToInt(const std::string& text, int* value, const char* format);
// `format` holds one conversion of a double; false, and no change, for any other.
bool VekTextFromDouble(std::string& text, double value, const char* format);
std::string VekExtractText(const std::string& text, int position, int length, bool unicode);
