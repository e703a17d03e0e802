/** A colour of the road map. A rule for a feature type takes precedence over one without. */
export interface StyleRule {
  featureType?: string;
  elementType: string;
  stylers: [{ color: string }];
}

const colours: [featureType: string, elementType: string, color: string][] = [
  ['', 'geometry', '#242f3e'],
  ['', 'labels.text.stroke', '#242f3e'],
  ['', 'labels.text.fill', '#746855'],
  ['administrative.locality', 'labels.text.fill', '#d59563'],
  ['poi', 'labels.text.fill', '#d59563'],
  ['poi.park', 'geometry', '#263c3f'],
  ['poi.park', 'labels.text.fill', '#6b9a76'],
  ['road', 'geometry', '#38414e'],
  ['road', 'geometry.stroke', '#212a37'],
  ['road', 'labels.text.fill', '#9ca5b3'],
  ['road.highway', 'geometry', '#746855'],
  ['road.highway', 'geometry.stroke', '#1f2835'],
  ['road.highway', 'labels.text.fill', '#f3d19c'],
  ['transit', 'geometry', '#2f3948'],
  ['transit.station', 'labels.text.fill', '#d59563'],
  ['water', 'geometry', '#17263c'],
  ['water', 'labels.text.fill', '#515c6d'],
  ['water', 'labels.text.stroke', '#17263c'],
];

/** Style rules of the road map in dark mode. The development server draws its dark style from this list too. */
export const nightStyle: readonly StyleRule[] = colours.map(
  ([featureType, elementType, color]) => ({
    ...(featureType && { featureType }),
    elementType,
    stylers: [{ color }],
  }),
);

/**
 * Finds the colour that the most specific rule gives: "road.highway" falls back on "road", and that on the general
 * rule.
 */
export function colourOf(
  rules: readonly StyleRule[],
  feature: string,
  element: string,
): string | undefined {
  const applies = ({ featureType, elementType }: StyleRule) =>
    elementType === element && (!featureType || `${feature}.`.startsWith(`${featureType}.`));
  return rules.filter(applies).at(-1)?.stylers[0].color;
}
