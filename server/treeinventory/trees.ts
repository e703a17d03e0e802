/** Calls for the tree inventory: clients' tree projects, and estimates for their trees. */
import { clientRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import { now } from '../core/clock.ts';
import {
  type CallRequest,
  type Domain,
  existing,
  reading,
  Refusal,
  Reply,
  sentFiles,
  text,
} from '../core/domain.ts';
import { idOf, isOn, numberOf } from '../core/fields.ts';
import { estimates, lines } from '../estimates/tables.ts';
import { addLead } from '../leads/leads.changes.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { estimateNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { sentPlace } from '../maps/places.ts';
import { bytesOf, kindOf } from '../media/file-kinds.ts';
import { filesOf } from '../media/files.ts';
import { checkSize } from '../media/sent-files.ts';
import { species, workTypes } from './catalogue.ts';
import type { TreeHistoryEntry, TreeInventoryData, TreePriority } from './records.ts';
import {
  addPicture,
  draftTrees,
  removeTree,
  removeTreeProject,
  saveTree,
  setOverlay,
} from './trees.changes.ts';
import { treeProjectRow, treeRow } from './trees.rows.ts';
import { type StoredTreeProject, treeProjects, trees } from './tables.ts';

/**
 * The accepted values; save looks up what was sent here, so anything else counts as missing.
 */
const PRIORITIES: TreePriority[] = ['low', 'medium', 'high'];

/**
 * Finds a project that a request refers to, and refuses with 400 if there is none.
 */
const namedProject = ({ store }: CallRequest, id: unknown) =>
  existing(store.get(treeProjects, idOf(id)), 'project', 400);

function fetchProjects(request: CallRequest): TreeInventoryData {
  const { store, params } = request;
  // A missing client is reported with status 200 here, unlike the 400 of the other calls.
  const client = existing(store.get(clients, idOf(params.client_id)), 'client', 200);
  const { client_lat, client_lng } = clientRow(store, client);
  // The whole catalogue goes along, so the choices of species and work come in the same reply as
  // the projects. A lead without an estimate gets null as its `estimate_id`.
  return {
    client: {
      client_lat,
      client_lng,
      leads: store.list(leads, { client: client.id }).map((lead) => ({
        ...leadRow(request, lead),
        estimate_id: store.find(estimates, { lead: lead.id })?.id ?? null,
      })),
      schemes: store
        .list(treeProjects, { client: client.id })
        .map((project) => treeProjectRow(request, project)),
    },
    trees: species,
    work_types: workTypes,
  };
}

/**
 * Adds a project, changes one if `tis_id` is given, and can fill it with the trees of another.
 * Everything the request refers to is looked up before the first write.
 */
function saveProject(request: CallRequest): Reply {
  const { store, body } = request;
  const known = idOf(body.tis_id) ? namedProject(request, body.tis_id) : undefined;
  const name = text(body.tis_name).trim();
  const place = sentPlace(
    body,
    {
      address: 'tis_address',
      city: 'tis_city',
      state: 'tis_state',
      zip: 'tis_zip',
      country: 'tis_country',
      lat: 'tis_lat',
      lng: 'tis_lng',
    },
    known?.place,
  );
  if (!name || !place.address) throw new Refusal(400, 'The title and the address are needed');
  // Looked up before the project is stored, so that an unknown `tis_copy_id` doesn't leave an
  // empty project behind.
  const source = isOn(body.tis_copy) ? namedProject(request, body.tis_copy_id) : undefined;
  // A known project keeps its client; `tis_client_id` counts only for a new one.
  const client =
    known?.client ?? existing(store.get(clients, idOf(body.tis_client_id)), 'client', 400).id;
  const project = known
    ? store.change(treeProjects, known.id, { name, place })
    : store.add(treeProjects, { client, name, place, created: now() });

  const [sent] = sentFiles(body);
  // The source's overlay is copied only if no picture was sent, as the sent one would replace it
  // at once.
  if (source) copyTrees(request, source, project, !sent);
  if (sent) {
    checkSize(store, sent);
    setOverlay(request, project, sent);
  }
  return new Reply({ status: true, tis_id: project.id });
}

function copyTrees(
  request: CallRequest,
  source: StoredTreeProject,
  project: StoredTreeProject,
  withOverlay: boolean,
): void {
  const { store } = request;
  // Leaving out `id` lets the store give each copy its own, while the rest, including the tree's
  // number, is taken over.
  for (const { id, ...tree } of store.list(trees, { project: source.id })) {
    const copy = store.add(trees, { ...tree, project: project.id });
    // Photos are stored again under the new tree instead of being shared: removing a tree removes
    // its files, so a shared photo would vanish along with either of the two.
    for (const { name, path } of filesOf(store, { kind: 'tree', id })) {
      const bytes = store.contents(path)!;
      addPicture(request, { kind: 'tree', id: copy.id }, project.client, { name, bytes });
    }
  }
  const [overlay] = filesOf(store, { kind: 'treeProject', id: source.id });
  if (!withOverlay || !overlay) return;
  setOverlay(request, project, { name: overlay.name, bytes: store.contents(overlay.path)! });
}

/**
 * Adds or changes a tree, then adds the pictures sent with it.
 */
function save(request: CallRequest) {
  const { store, body } = request;
  const known = idOf(body.ti_id)
    ? existing(store.get(trees, idOf(body.ti_id)), 'tree', 400)
    : undefined;
  // A known tree stays in its own project whatever `ti_tis_id` says; that field matters only for
  // new trees.
  const project = namedProject(request, known?.project ?? body.ti_tis_id);
  const number = text(body.ti_tree_number).trim();
  const priority = PRIORITIES.find((one) => one === body.ti_tree_priority);
  if (!number || !priority) throw new Refusal(400, 'The number and the priority are needed');
  // The chosen work comes as separate fields, such as "work_types[0]" with the value 3, so they
  // are gathered by the start of their names.
  const chosen = Object.entries(body).flatMap(([name, value]) =>
    name.startsWith('work_types[') ? idOf(value) : [],
  );
  // Passing the chosen ids through the catalogue drops unknown and repeated ones and fixes their
  // order: 5, 1, 5 becomes 1, 5. With no such field the tree ends up without work types.
  const tree = saveTree(store, {
    id: known?.id,
    project: project.id,
    number,
    priority,
    lat: numberOf(body.ti_lat),
    lng: numberOf(body.ti_lng),
    species: idOf(body.ti_tree_type),
    size: text(body.ti_size).trim(),
    remark: text(body.ti_remark).trim(),
    cost: numberOf(body.ti_cost),
    stumpCost: numberOf(body.ti_stump_cost),
    workTypes: workTypes.map(({ ip_id }) => ip_id).filter((id) => chosen.includes(id)),
  });
  // Photos need the tree's id as their owner, so they follow the saving. They add to those it has.
  for (const sent of sentFiles(body)) {
    checkSize(store, sent);
    addPicture(request, { kind: 'tree', id: tree.id }, project.client, sent);
  }
  // Built last so that the reply includes the photos just added.
  return treeRow(request, project, tree);
}

function createEstimate(request: CallRequest) {
  const { store, body } = request;
  const project = namedProject(request, body.ti_tis_id);
  // Takes every run of digits, so "[91001, 91002]" gives both ids; text without digits gives an
  // empty list.
  const ids = (text(body.ti_ids).match(/\d+/g) ?? []).map(Number);
  const chosen = ids.flatMap((id) => store.get(trees, id) ?? []);
  // Ids that no longer exist have dropped out by now. An empty choice, or a single tree of another
  // project, refuses the whole request.
  if (!chosen.length || chosen.some((tree) => tree.project !== project.id)) {
    throw new Refusal(400, 'Choose trees of this project');
  }
  // Comes after the check of the trees, so that a refused choice doesn't leave a new lead behind.
  const lead =
    body.lead_id === 'new'
      ? addLead(request, store.need(clients, project.client), { place: project.place })
      : existing(store.get(leads, idOf(body.lead_id)), 'lead', 400);
  if (lead.client !== project.client) throw new Refusal(400, 'This lead is another client’s');
  const picture = bytesOf(text(body.screen_map));
  // The map is optional: anything but a PNG is left out and the trees are drafted all the same.
  const isPicture = kindOf(picture)?.type === 'image/png';
  draftTrees(request, lead, chosen, isPicture ? picture : undefined);
  // The caller needs these ids to open the draft, above all when the lead was created here.
  return { client_id: lead.client, lead_id: lead.id };
}

/** Lists the estimates that contain a tree. */
function history({ store, body }: CallRequest): Reply {
  const tree = idOf(body.tis_id); // the tree's id, whatever its name says
  // Searches the lines of estimates, not the trees, so a deleted tree still has its history. Each
  // line is joined with its estimate before sorting because the date is there, and the swapped
  // operands put the newest first. Work types and costs are those kept in the line, whatever the
  // tree says today.
  const list: TreeHistoryEntry[] = store
    .list(lines)
    .filter(({ kept }) => kept.tree_inventory?.ti_id === tree)
    .map((line) => ({ line, estimate: store.need(estimates, line.estimate) }))
    .sort((one, other) => other.estimate.created.localeCompare(one.estimate.created))
    .map(({ line: { description, kept }, estimate: { lead, created } }) => ({
      estimate: [{ estimate_no: estimateNo(lead), date_created: created, lead_id: lead }],
      estimates_services: { service_description: description },
      work_types: (kept.tree_inventory?.tree_inventory_work_types ?? []).map(({ work_type }) => ({
        ip_name_short: work_type.ip_name_short,
      })),
      ties_cost: kept.tree_inventory?.ties_cost ?? 0,
      ties_stump_cost: kept.tree_inventory?.ties_stump_cost ?? 0,
    }));
  return new Reply({ status: true, list });
}

/**
 * Fetching is registered under both spellings of the path. The two delete calls don't check that
 * the id exists, so repeating one is no error.
 */
export const treesDomain: Domain = {
  calls: {
    'GET /Treeinventory/fetch/:client_id': fetchProjects,
    'GET /treeinventory/fetch/:client_id': fetchProjects,
    'POST /treeinventory/save_project': saveProject,
    'POST /treeinventory/delete_project': ({ store, body }) =>
      removeTreeProject(store, idOf(body.tis_id)),
    'POST /treeinventory/save': save,
    'POST /treeinventory/delete': ({ store, body }) => removeTree(store, idOf(body.ti_id)),
    'POST /treeinventory/create_estimate': createEstimate,
    'POST /treeinventory/get_tree_history_data': reading(history),
  },
};
