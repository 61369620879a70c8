/*
 * Converts text between two code pages by way of UTF-16. iconv_open looks both names up in a fixed
 * table and hands out a small heap block with the two numbers, which iconv reads on each call and
 * iconv_close frees. Nothing is carried over between calls, so a character's bytes must not be
 * split across two inputs.
 */
#include "iconv.h"

#include <errno.h>
#include <stdint.h>
#include <stdlib.h>
#include <string.h>
#include <windows.h>

/* A descriptor points to two code pages, the source and the target. */

static UINT code_page(const char* name)
{
    static const struct
    {
        const char* name;
        UINT codePage;
    } known[] = {
        { "UTF-8", CP_UTF8 },      { "US-ASCII", 20127 },     { "ISO-8859-1", 28591 },
        { "ISO-8859-2", 28592 },   { "ISO-8859-5", 28595 },   { "ISO-8859-7", 28597 },
        { "ISO-8859-9", 28599 },   { "ISO-8859-15", 28605 },  { "WINDOWS-1250", 1250 },
        { "WINDOWS-1251", 1251 },  { "WINDOWS-1252", 1252 },  { "WINDOWS-1253", 1253 },
    };
    for (size_t i = 0; i < sizeof known / sizeof known[0]; ++i)
        if (_stricmp(name, known[i].name) == 0)
            return known[i].codePage;
    /* No entry has the number 0, which Windows would take as CP_ACP; iconv_open therefore has to
       turn it down. */
    return 0;
}

iconv_t iconv_open(const char* to, const char* from)
{
    UINT source = code_page(from), target = code_page(to);
    uint32_t* pages;
    if (!source || !target || !(pages = malloc(2 * sizeof *pages)))
    {
        errno = EINVAL;
        return (iconv_t)-1;
    }
    pages[0] = source;
    pages[1] = target;
    return pages;
}

int iconv_close(iconv_t conversion)
{
    free(conversion);
    return 0;
}

/* Converts all of the input or nothing: E2BIG leaves every argument as it was, so that the caller can
   offer a larger buffer and call again. */
size_t iconv(iconv_t conversion, char** in, size_t* inLeft, char** out, size_t* outLeft)
{
    const uint32_t* pages = conversion;
    int wideLength, length;
    wchar_t* wide;
    if (!in || !*in || *inLeft == 0)
        return 0;
    /* This call only measures. The flag makes malformed UTF-8 yield 0, which ends in EILSEQ below;
       the other code pages are read without it. */
    wideLength = MultiByteToWideChar(pages[0], pages[0] == CP_UTF8 ? MB_ERR_INVALID_CHARS : 0, *in, (int)*inLeft,
                                     NULL, 0);
    wide = wideLength > 0 ? malloc(wideLength * sizeof *wide) : NULL;
    if (!wide)
    {
        errno = EILSEQ;
        return (size_t)-1;
    }
    MultiByteToWideChar(pages[0], 0, *in, (int)*inLeft, wide, wideLength);
    length = WideCharToMultiByte(pages[1], 0, wide, wideLength, NULL, 0, NULL, NULL);
    if (length > 0 && (size_t)length <= *outLeft)
    {
        /* Both lengths are known to fit by now. "é" from UTF-8 to ISO-8859-1 moves *in by 2 and
           *out by 1. */
        WideCharToMultiByte(pages[1], 0, wide, wideLength, *out, (int)*outLeft, NULL, NULL);
        *in += *inLeft;
        *inLeft = 0;
        *out += length;
        *outLeft -= length;
        free(wide);
        return 0;
    }
    free(wide);
    errno = length > 0 ? E2BIG : EILSEQ;
    return (size_t)-1;
}
