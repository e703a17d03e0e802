/*
 * Checks how raw records of a line become a `ServiceModel`, and how sets of equipment are read,
 * without a server. Most cases go through `line`, which gives `getFormattedService` a partial
 * record and one shared context, so the expected addresses and vehicles come from the constants
 * below. The table covers single fields, while the separate tests follow nested bundles, equipment
 * and files.
 */
import { getFormattedService, RawService, ServiceContext, ServiceModel } from './service.model';
import { getFormattedServiceEquipment } from './service-equipment';

const company = 'https://company.test/';
const truck = { _id: 7, name: 'Bucket truck', perHourPrice: 62 };
/**
 * The comparison is strict, so a text id has to become a number before the lookup finds the truck.
 * Other vehicles, and trailers of whatever id, come back as an empty object.
 */
const context: ServiceContext = {
  config: { url: () => company },
  transport: { getVehicle: (id) => (id === 7 ? truck : {}), getTrailer: () => ({}) },
};
const line = (raw: unknown, shown?: string[]) =>
  getFormattedService(raw as RawService, context, shown);

describe('Service lines', () => {
  // Catalogue fields replace the line's own except those in `own`, so "Pruning" beats "Old name"
  // while the markup stays 10, not 45. A company cost of 100 with a markup of 25 gives 100 * (1 +
  // 25 / 100) = 125; without a markup the result is NaN, which must not reach the model.
  it.each<[string, object, Partial<Record<keyof ServiceModel, unknown>>]>([
    [
      'a line keeps its own markup, cost, status and words, and takes the rest from the catalogue',
      {
        id: 5,
        service_name: 'Old name',
        service_markup: 10,
        cost: 80,
        service_status: 2,
        service_description: 'As agreed',
        service: { service_name: 'Pruning', service_markup: 45, cost: 95, service_status: 0 },
      },
      { _id: 5, name: 'Pruning', markup: 10, cost: 80, statusId: 2, description: 'As agreed' },
    ],
    [
      'texts stand for numbers',
      { id: '5', service_id: '101', cost: '9.5', quantity: '3', company_cost: '10.456', mhr: '2' },
      { _id: 5, serviceId: 101, cost: 9.5, price: 9.5, quantity: 3, companyCost: 10.46, mhr: 2 },
    ],
    [
      'nothing but nulls',
      {
        id: null,
        service_name: null,
        cost: null,
        quantity: null,
        files: null,
        crews: null,
        equipments: null,
        expenses: null,
        areas: null,
        service: null,
        company_cost: null,
        service_attachments: null,
      },
      {
        _id: undefined,
        name: '',
        quantity: 1,
        files: [],
        crewIds: [],
        equipments: [],
        items: undefined,
      },
    ],
    ['a quantity of 0 stays', { quantity: 0, service_quantity: 4 }, { quantity: 0 }],
    [
      'cost and markup suggest a price',
      { company_cost: 100, service_markup: 25 },
      { suggested: 125 },
    ],
    ['no markup, no suggestion', { company_cost: 100 }, { suggested: undefined }],
    ['a product, whatever else', { is_product: '1', is_bundle: '1' }, { type: 'product' }],
    ['optional, taken', { optional: 1 }, { isOptional: true, optionalType: 'selected' }],
    ['optional, left', { optional: '2' }, { isOptional: true, optionalType: 'unselected' }],
    [
      'optional, left, with its item of the catalogue',
      { optional: 1, service_status: 1, service: { optional: 1 } },
      { isOptional: true, optionalType: 'unselected' },
    ],
    [
      'flags as texts',
      { _disabled: '0', is_view_in_pdf: '0' },
      { _disabled: false, isViewInPdf: false },
    ],
    [
      'the chosen crews win',
      { services_crew: [{ crew: { crew_id: 3, crew_name: 'Climbers' } }], service_crew: [8] },
      { crewIds: [8] },
    ],
  ])('%s', (_, raw, expected) => {
    const model = line(raw);
    // Picks the expected fields alone, so a case says nothing of the others. A field expected as
    // undefined is still looked up, and a 0 or NaN there fails the case.
    const found = Object.keys(expected).map((key) => [key, model[key as keyof ServiceModel]]);
    expect(Object.fromEntries(found)).toEqual(expected);
  });

  it('reads a bundle wherever its lines stand, and a bundle in a bundle', () => {
    const inner = { is_bundle: 1, service_id: 2, bundles_services: [{ service_id: 3 }] };
    const ids = (model: ServiceModel): unknown => [
      model.serviceId,
      ...(model.items ?? []).map(ids),
    ];
    const contents = [inner, { service_id: 4 }];
    // Puts the same contents in each place that `contentsOf` looks in. The last form wraps its
    // lines in `estimate_service`, and the null entry must vanish instead of becoming a line.
    for (const raw of [
      { bundles_services: contents },
      { bundle_records: contents },
      { bundle_records: JSON.stringify(contents) },
      {
        bundle: [...contents.map((one) => ({ estimate_service: one })), { estimate_service: null }],
      },
    ]) {
      expect(ids(line({ service_id: 1, ...raw }))).toEqual([1, [2, [3]], [4]]);
    }
    // The key alone makes the line a bundle, so unreadable text and null give an empty list, not
    // undefined.
    expect(line({ bundle_records: '[{' }).items).toEqual([]);
    expect(line({ bundle_records: null }).items).toEqual([]);
  });

  it('names the equipment of an item by what the company has', () => {
    const service_attachments = JSON.stringify([
      {
        tool: { 10: ['14 in'] },
        transport: {
          vehicles: { tool_id: '7', option: '55 ft' },
          trailers: { tool_id: 99, option: '' },
        },
      },
    ]);
    // The text "7" has found the truck. Id 99 finds no trailer, and its empty option is dropped,
    // which leaves just the empty list.
    expect(line({ service_attachments }).equipments).toEqual([
      {
        vehicle: { ...truck, options: ['55 ft'] },
        trailer: { options: [] },
        tools: { 10: ['14 in'] },
      },
    ]);
  });

  it('reads equipment of the server, and its own again, and drops what is empty', () => {
    const equipment = { vehicle_id: 7, vehicle_name: 'Bucket truck', vehicle_per_hour_price: 62 };
    const set = getFormattedServiceEquipment({
      equipment,
      equipment_item_option: ['55 ft', ''],
      attachment: null,
      equipment_tools_option: { 10: ['14 in'], 11: [] },
    });
    expect(set).toEqual({ vehicle: { ...truck, options: ['55 ft'] }, tools: { 10: ['14 in'] } });
    // The formatter must accept its own result unchanged, since a model saved on the device is
    // read through it again.
    expect(getFormattedServiceEquipment({ vehicle: set!.vehicle })).toEqual({
      vehicle: set!.vehicle,
    });
    // A set with nothing left is undefined, which `equipmentsOf` leaves out of its list.
    expect(getFormattedServiceEquipment({ equipment_tools_option: { 11: [] } })).toBeUndefined();
  });

  it('tells which files the client sees, and keeps them hidden', () => {
    const files = ['uploads/a.jpg', 'uploads/b.jpg'].map((full_path) => ({ full_path }));
    expect(line({ files }, ['uploads/b.jpg']).files).toMatchObject([
      { file: company + 'uploads/a.jpg', show_client: false },
      { file: company + 'uploads/b.jpg', show_client: true },
    ]);
    // as the app has saved it: the paths stand beside the uploads
    const saved = {
      filepath: 'uploads/c.jpg',
      file: 'c',
      ext: 'jpg',
      show_client: false,
      uuid: '1',
    };
    // The bare path in `files` is no record and is filtered out, so the upload appears once. Its
    // visibility comes from the upload itself, not from the empty `shown`, and false survives
    // because `??` replaces only null and undefined.
    const again = line({ files: ['uploads/c.jpg'], pre_uploaded_files: [saved] }, []).files;
    expect(again).toMatchObject([{ ...saved, isNew: true }]);
  });

  it('shows files of the server by their full address', () => {
    // Without `shown`, stored files take the other branch of `filesOf`, which compares no paths.
    const urls = (full_path: string) => line({ files: [{ full_path }] }).files[0].url;
    expect(urls('uploads/a.jpg')).toBe(company + 'uploads/a.jpg');
    expect(urls('https://other.test/a.jpg')).toBe('https://other.test/a.jpg');
  });
});
