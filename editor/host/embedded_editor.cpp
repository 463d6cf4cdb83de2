// The editor inside a window of the host.
