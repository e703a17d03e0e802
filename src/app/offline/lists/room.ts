import { isNative } from '../../core/platform/platform';

/**
 * How many copies of a kind the device keeps, given what a browser has room for. Its 5 MB hold the work that waits for
 * the network too: no amount of scrolling may fill them. A client takes 1 kB, a lead 5, a work order 14.
 */
export const roomFor = (inBrowser: number) => (isNative ? inBrowser * 5 : inBrowser);
