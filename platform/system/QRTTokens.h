/*
 * Splits a text at any single character of the separators, one token for each call of Next. Tokens
 * are views, so the text and the separators must outlive their use.
 */
#pragma once

#include <string_view>

/// Walks a text without copying it.
class QRTTokens
{
public:
    QRTTokens(std::string_view text, std::string_view separators, bool keepEmpty = false)
        : _rest(text), _separators(separators), _keepEmpty(keepEmpty)
    {}

    bool Next(std::string_view& token)
    {
        while (!_done) {
            const std::size_t end = _rest.find_first_of(_separators);
            const std::string_view piece = _rest.substr(0, end);
            // The last piece has no separator after it. "a;" yields "a", and with keepEmpty also
            // an empty token; so does an empty text.
            _done = end == std::string_view::npos;
            if (!_done)
                _rest.remove_prefix(end + 1);
            if (_keepEmpty || !piece.empty()) {
                token = piece;
                return true;
            }
        }
        return false;
    }

private:
    std::string_view _rest, _separators;
    bool _keepEmpty;
    bool _done = false;
};
