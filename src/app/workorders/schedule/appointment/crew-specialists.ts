/** The specialists by whom work orders can be filtered. Their ids are the same for all companies. */
export const CREW_SPECIALISTS: readonly { readonly id: number; readonly name: string }[] = [
  { id: 1, name: 'CL0' },
  { id: 3, name: 'CL1' },
  { id: 6, name: 'CL2' },
  { id: 7, name: 'CL3' },
  { id: 5, name: 'AC1' },
  { id: 8, name: 'AC2' },
  { id: 4, name: 'TEC' },
  { id: 10, name: 'BM1' },
  { id: 9, name: 'BM2' },
  { id: 12, name: 'STU' },
  { id: 14, name: 'REP' },
  { id: 15, name: 'ISA' },
  { id: 18, name: 'GM' },
];
