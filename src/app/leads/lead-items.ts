import type { LeadModel } from '../company/models/lead.model';
import type { ServiceModel } from '../company/models/service.model';

/** Moves products and bundles out of a lead's services, as one that was made on the device has them all there. */
export function withItemsByKind(
  lead: LeadModel,
  inCatalogue: (id: number) => ServiceModel | undefined,
): LeadModel {
  const services: ServiceModel[] = [];
  const moved = { product: [...(lead.products ?? [])], bundle: [...(lead.bundles ?? [])] };
  for (const service of lead.services ?? []) {
    const item = inCatalogue(Number(service.serviceId ?? service._id));
    if (item?.type === 'product' || item?.type === 'bundle') moved[item.type].push(item);
    else services.push(service);
  }
  return { ...lead, services, products: moved.product, bundles: moved.bundle };
}
