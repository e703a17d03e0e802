/** The screens whose pictures stay on the device, with the storage keys for the drawings on them. */
export const EditorObjectHolds = Object.freeze({
  payment: Object.freeze({ invokedBy: 'payment', hold: 'paymentobjects' }),
  treeInventory: Object.freeze({ invokedBy: 'treeInventory', hold: 'treeinventoryobjects' }),
});

/** Storage key for a picture's drawing. A payment has one picture at a time. Other screens have no key. */
export function holdKey(invokedBy: string | undefined, uuid: string): string | undefined {
  const { payment, treeInventory } = EditorObjectHolds;
  if (invokedBy === payment.invokedBy) return payment.hold;
  return invokedBy === treeInventory.invokedBy ? treeInventory.hold + uuid : undefined;
}
