import { i18n } from '@/langs';

/** Each zone with the keys of the places that have it, in the order of the choice. */
const ZONES: Record<string, string[]> = {
  'GMT-12:00': ['ENIWETOK_ISLAND'],
  'GMT-11:00': ['MIDWAY_SAMOA'],
  'GMT-10:00': ['HAWAII'],
  'GMT-09:00': ['ALASKA'],
  'GMT-08:00': ['PACIFIC_TIME'],
  'GMT-07:00': ['ARIZONA', 'MOUNTAIN_TIME'],
  'GMT-06:00': ['CENTRAL_AMERICA', 'CENTRAL_TIME', 'MEXICO_CITY', 'SASKATCHEWAN'],
  'GMT-05:00': ['BOGOTA', 'EASTERN_TIME', 'INDIANA'],
  'GMT-04:00': ['ATLANTIC', 'CARACAS', 'SAN_DIEGO'],
  'GMT-03:30': ['NEWFOUNDLAND'],
  'GMT-03:00': ['BRASILIA', 'BUENOS_AIRES', 'GREENLAND'],
  'GMT-02:00': ['MID_ATLANTIC'],
  'GMT-01:00': ['AZORES', 'CAPE'],
  'GMT+00:00': ['CASABLANCA', 'GREENWICH'],
  'GMT+01:00': ['AMSTERDAM', 'BELGRADE', 'BRUSSELS', 'SARAJEVO', 'WEST_CENTRAL_AFRICA'],
  'GMT+02:00': ['ATHENS', 'BUCHAREST', 'CAIRO', 'HARARE', 'HELSINKI', 'JERUSALEM'],
  'GMT+03:00': ['BAGHDAD', 'KUWAIT', 'MOSCOW', 'NAIROBI'],
  'GMT+03:30': ['TEHRAN'],
  'GMT+04:00': ['MUSCAT', 'BAKU'],
  'GMT+04:30': ['KABUL'],
  'GMT+05:00': ['YEKATERINBURG', 'ISLAMABAD'],
  'GMT+05:30': ['KOLKATA'],
  'GMT+05:45': ['KATHMANDU'],
  'GMT+06:00': ['ALMATY', 'ASTANA', 'SRI'],
  'GMT+06:30': ['YANGON'],
  'GMT+07:00': ['BANGKOK', 'NOVOSIBIRSK'],
  'GMT+08:00': ['BEIJING', 'IRKUTSK', 'KUALA', 'PERTH'],
  'GMT+09:00': ['OSAKA', 'SEOUL', 'YAKUTSK'],
  'GMT+09:30': ['ADELAIDE', 'DARWIN'],
  'GMT+10:00': ['BRISBANE', 'CANBERRA', 'GUAM', 'HOBART'],
  'GMT+11:00': ['VLADIVOSTOK', 'SOLOMON'],
  'GMT+12:00': ['MAGADAN', 'FIJI'],
  'GMT+13:00': ['NUKU'],
};

export interface ZoneChoice {
  /** Begins with the zone; no other choice has the same. */
  value: string;
  label: string;
}

/** The zones by the names of their places, in the active language. */
export const timeZoneList = (): ZoneChoice[] =>
  Object.entries(ZONES).flatMap(([zone, places]) =>
    places.map((place) => {
      const name = i18n.t(`CONFERENCE_TIMEZONE.TIME_ZONE.${place}`);
      return { value: `${zone} ${name}`, label: `(${zone}) ${name}` };
    }),
  );
