// Movies without a screen, which time what happens in the story's locations.
#include "SampleData/Formats/MovieWriter.h"
#include "ScreenSets.h"

void AddStoryMovies(FrontEndPackage& package)
{
    // The castle's roof is blown in, in three blasts.
    MovieWriter(package, "01_Roof_blow_out_Holes1To3")
        .At(0.1f)
        .Fire("M10A_ActivateWOWInfo", "0")
        .At(1)
        .Fire("M10A_ActivateWOWInfo", "1")
        .At(2)
        .Fire("M10A_ActivateWOWInfo", "2");
}
