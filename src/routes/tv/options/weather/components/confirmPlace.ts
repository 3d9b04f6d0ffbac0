/*
 * Asks the user to confirm a found place, and on consent stores it, shows a toast and tells the
 * caller through `onsaved`. The texts come from the given area, with the names of city and country
 * filled in.
 */
import { createConfirmationDialog } from '#lib/multi/stores/dialog.ts';
import { getStringBody, type Wildcard } from '#lib/multi/stores/string.ts';
import { choosePlace } from '#tv/weather/localWeather.ts';
import type { Place } from '#tv/weather/weatherServices.ts';
import { escapeMarkup } from '#ui/texts/formattedText.ts';
import { optionKeys, showToast } from '../../components/texts.ts';

/** Asks before it stores the place. `area` names the texts of whoever found it. */
export function confirmPlace(place: Place, area: string, onsaved?: () => void): void {
  const key = optionKeys(`WEATHER.${area}`);
  // The dialog's text gets the names with markup escaped, the toast gets them unchanged.
  const names = (write: (name: string) => string): Wildcard[] => [
    ['[CITY_NAME]', write(place.cityName)],
    ['[COUNTRY_NAME]', write(place.countryName)]
  ];
  createConfirmationDialog({
    description: getStringBody(key('confirmation_save'), names(escapeMarkup)),
    isTitleVisible: false,
    confirmationDialog: { isIconVisible: true },
    callback() {
      choosePlace(place);
      // Not waited for: `onsaved` runs at once, and `showToast` handles its own failure.
      void showToast(key('toast_success'), names(String));
      onsaved?.();
    }
  });
}
