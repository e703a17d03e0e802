export type PermissionCode =
  | 'CL'
  | 'GPS'
  | 'FWSS'
  | 'FWI'
  | 'TLCSTE'
  | 'RVCRO'
  | 'ATCPI'
  | 'ALCS'
  | 'isADPC'
  | 'CHNGESTS'
  | 'fwAdditionalWork'
  | 'SCPI';

export type PermissionCodes = Partial<Record<PermissionCode, number>>;

/** A person of the company. Kept on the device as JSON. */
export interface UserModel {
  id?: number;
  name: string;
  email: string;
  thumb: string;
  phone: string;
  color: string;
  shortName: string;
  permissions: PermissionCodes;
  isEstimator: boolean;
  isFieldworker: boolean;
  picture: string;
  inactive: boolean;
  /** Set on the signed-in user only, once the server has confirmed him. */
  authorized: boolean;
}

export function newUser(): UserModel {
  return {
    name: '',
    email: '',
    thumb: '',
    phone: '',
    color: '',
    shortName: '',
    permissions: {},
    isEstimator: false,
    isFieldworker: false,
    picture: '',
    inactive: false,
    authorized: false,
  };
}
